#pragma once

#include <string>

// Texts that a test compares as a whole, such as all that its dialogs show. The accepted ones are in a file beside the
// test: `fog_test.txt` for `fog_test.cpp`. After a wanted change, `./test accept` writes them anew. `git diff` then
// tells what users see otherwise.

// Call this before the tests run, and after their results got another printer: the end of a test is reported to the last
// listener first, and its failures must be there before they are printed
void compareWithAccepted();

// Adds lines to the text of the running test. They are compared when the test ends
void addToAccepted(const std::string &lines);

// Takes them out again: a child process hands them to the one that runs the test
std::string takeAdded();
