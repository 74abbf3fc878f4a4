#pragma once

#include <string>

// All that this process has written into the log of messages, which all users and processes of a machine share. If it
// is very long, its beginning is missing.
const std::string &vn_messagesOfRun();
