// For `./test --sanitize` only. Graphics drivers are the system's libraries, and the memory that they still
// hold at the end must not be reported as leaks of this program.

#ifdef __SANITIZE_ADDRESS__

// Replaces the C library's function, so that libraries stay loaded: the leak checker could neither follow the
// pointers of an unloaded library nor name it in a report.
extern "C" int dlclose(void*)
{
    return 0;
}

#endif
