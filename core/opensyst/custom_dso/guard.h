#pragma once

#include <functional>

// Calls into a shared object that others wrote, in this process and on this thread. When its code crashes, or needs more than
// `seconds` (0: it may take its time), the call is left where it stands. What it holds is lost then: memory, and locks of its
// own.
//
// The call is left only while the object's own code runs, or a small function that it called, so that none of the system's data
// are half changed. When it asks for the end of the process, by exit, abort or an assertion, that ends the call alone. A crash
// elsewhere ends the process as ever, and so does memory that was damaged, when the system notices. One that hangs gets a
// second more to come back to its own code. While a call lasts there are handlers for the signals of crashes, which give way to
// those of the host for all that happens outside the object; it costs less than a tenth of a millisecond.
enum vn_CallEnd { VN_CALL_RETURNED, VN_CALL_CRASHED, VN_CALL_TOO_LONG };

// function: any one of the object
vn_CallEnd vn_guardedCall(const void *function, double seconds, const std::function<void()> &call);
