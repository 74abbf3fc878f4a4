#pragma once

struct __VN_Model;

// A copy that has the place of a model and nothing that it owns: a new member of the record that is owned has to be emptied there.
// It is a null, or a joint; latdep is the caller's
__VN_Model vn_bareModel(const __VN_Model &model);
