#pragma once

#include <string>
#include <vector>

/** Stands in for the JACK library and its server, which does only what the test says. */
namespace fakejack
{

/** From now on there is a server, with these ports of other clients to listen to. */
void run (const std::vector<std::string>& ports);

/** Tells the program that the server has gone. */
void end();

/** Plays one block. */
void play (unsigned int numSamples);

/** Nobody who asks the server anything hears from it until it goes on. */
void hang();
void goOn();

} // namespace fakejack
