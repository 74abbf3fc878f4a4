#pragma once

#include <functional>

// Calls foreign code in a shared object, in this process and on this thread. If the code crashes, or takes longer than
// `seconds` (0: no limit), the call is abandoned. The memory and locks that it holds are lost then.
//
// A call is abandoned only while the object's own code runs, or a small function called by it, so that no data of the
// system are left half changed. If the code ends the process, by exit, abort or an assertion, only the call ends.
// Crashes in other code end the process as usual, and so does damaged memory, if the system detects it. A call that
// takes too long while it is in other code has one more second to return to its own code. During a call, handlers for
// crash signals are installed. They pass on to the host's handlers all that happens outside the object. A call costs
// less than a tenth of a millisecond.
enum vn_CallEnd { VN_CALL_RETURNED, VN_CALL_CRASHED, VN_CALL_TOO_LONG };

// function: any function of the object
vn_CallEnd vn_guardedCall(const void *function, double seconds, const std::function<void()> &call);
