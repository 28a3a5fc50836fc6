// What the sound library's calls return: 0 or more for success, else one of these. None ends the program.
#pragma once

enum SndResult : int
{
    SND_OK = 0,
    SND_ERR_FAILED = -1,      // no memory, or a block was not queued
    SND_ERR_STALE = -3,       // unbound, or bound to what has gone meanwhile: bind again
    SND_ERR_NOLISTENER = -4,  // nobody hears the message
    SND_ERR_NOTFOUND = -5,    // no table exports the name
    SND_ERR_UNBOUND = -6,     // a handle that was never made, or no allocator
    SND_ERR_BADHANDLE = -8,   // out of range, not in use, or no longer
    SND_ERR_NOFREE = -9,      // all are taken
    SND_ERR_NOTSTARTED = -10, // the library does not run
    SND_ERR_QUEUEFULL = -13,
    SND_ERR_NOTRUNNING = -14 // nothing to shut down
};
