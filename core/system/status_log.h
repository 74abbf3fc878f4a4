#pragma once

#include <string>

// What this process has written into the log of messages, which all users and runs on a machine share. The beginning of a
// very long one goes.
const std::string &vn_statusOfRun();
