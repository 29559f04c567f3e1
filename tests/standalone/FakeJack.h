#pragma once

#include <string>
#include <vector>

/** Stands in for the JACK library and its server, which does only what the test says. */
namespace fakejack
{

/** From now on there is a server, with these ports of other clients to listen to, and these to play to. */
void run (const std::vector<std::string>& sources, const std::vector<std::string>& speakers = {});

/** Tells the program that the server has gone. */
void end();

/** This client leaves with its ports and all cables, of which the program is told only while it plays. */
void leave (const char* client);

/** Somebody else pulls all cables of the program while it plays. */
void pullCables();

/** Plays one block. */
void play (unsigned int numSamples);

/** What the program's first output holds at this moment. */
float firstSample();

/** Nobody who asks the server anything hears from it until it goes on. */
void hang();
void goOn();

} // namespace fakejack
