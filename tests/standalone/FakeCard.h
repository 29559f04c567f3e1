#pragma once

/** Adds a card on USB to the ALSA library's devices, as "usb". It has no clock and plays whenever it is looked at, but
   like a real one it starts only with more to play than its first packet holds. Once it runs dry. */
void plugInFakeCard (long samplesInPacket);
