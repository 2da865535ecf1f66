// A library needs a source, also one that is only there for its precompiled headers.
