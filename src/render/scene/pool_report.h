// Tells developers how much memory the scene's textures and models take.
#pragma once

// Prints to the message log. With `listsTextures`, each texture gets a line of its own.
void SGR_reportPools(bool listsTextures);
