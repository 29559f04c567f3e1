#pragma once

/** Adds a simulated USB sound card to ALSA's devices, under the name "usb". It has no clock and plays one packet
    whenever ALSA reads its position. Like a real USB card, it starts only when more than a packet is ready to play. It
    has a single underrun, shortly after the start. */
void plugInFakeCard (long samplesInPacket);
