// Only for `./test --sanitize`: drivers are the system's, and what they keep until the end is no leak of
// ours.

#ifdef __SANITIZE_ADDRESS__

// A library that is gone can neither reach what it keeps nor be named in a report.
extern "C" int dlclose(void*)
{
    return 0;
}

#endif
