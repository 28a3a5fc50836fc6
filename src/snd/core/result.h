// The results of the sound library's calls: 0 or more means success, a negative value one of these errors. No
// error is fatal.
#pragma once

enum SndResult : int
{
    SND_OK = 0,
    SND_ERR_FAILED = -1,      // no memory, or a block was not queued
    SND_ERR_STALE = -3,       // the handle is unbound, or its export is gone: bind it again
    SND_ERR_NOLISTENER = -4,  // the message has no listener
    SND_ERR_NOTFOUND = -5,    // no table exports the name
    SND_ERR_UNBOUND = -6,     // the handle was never initialised, or there is no allocator
    SND_ERR_WRONGKIND = -7,   // not for a sound on a device voice
    SND_ERR_BADHANDLE = -8,   // out of range, or not in use (any more)
    SND_ERR_NOFREE = -9,      // no free voice or slot
    SND_ERR_NOTSTARTED = -10, // the library does not run
    SND_ERR_QUEUEFULL = -13,
    SND_ERR_NOTRUNNING = -14 // nothing to shut down
};
