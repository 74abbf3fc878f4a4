#pragma once

struct __VN_Model;

// A copy of a model's placement without anything that the model owns. If the record gets a new member that is owned,
// this function has to clear it. The copy is a null or a joint; the caller sets `latdep`
__VN_Model vn_bareModel(const __VN_Model &model);
