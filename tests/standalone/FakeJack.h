#pragma once

#include <string>
#include <vector>

/** Replaces the JACK library and simulates its server, which the tests control with these functions. */
namespace fakejack
{

/** Starts the server, or adds more ports to it: `sources` are ports of other clients to record from, `speakers` those
    to play to. */
void run (const std::vector<std::string>& sources, const std::vector<std::string>& speakers = {});

/** Ends the server. Like PipeWire, notifies the program only while the program's own client is active. */
void end();

/** Removes a client with its ports and connections. Like the real server, notifies the program only while the program's
    own client is active. */
void leave (const char* client);

/** Connect and disconnect ports of the program, as another program could do. */
void connect (const char* source, const char* destination);
void disconnect (const char* port);

/** Returns the names of the ports that this one is connected to, separated by spaces. */
std::string connectedPorts (const char* port);

/** Plays one block. */
void play (unsigned int numSamples);

/** Returns the first sample in the buffer of the program's first output port. */
float firstSample();

/** Blocks all calls that wait for the server, until resume(). */
void hang();
void resume();

} // namespace fakejack
