#pragma once

struct __VN_SprdSetupGroup;

int VN_queryWithExpressionDial(__VN_SprdSetupGroup *group); // 1 when the query was replaced
