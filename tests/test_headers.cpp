// Empty: the precompiled header of the tests needs a file to be built with.
