// The program: starts, plays, ends through the shutdown list.

#include "app/game.h"
#include "system/shutdown.h"

int main(int count, char** words)
{
    GAME_init({words + 1, words + count});
    GAME_main();
    SHUTDOWN_exit(0);
}
