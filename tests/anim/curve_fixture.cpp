/*
 * Replaces the dialog by one that counts its calls and returns a preset answer.
 */
#include "tests/anim/curve_fixture.h"

#include "core/ui/dialog.h"

int CurveTest::answer, CurveTest::questions;

// Stands in for the user.
int VN_dialogRequest2(const char *, const char *, const char *, const char *, const char *)
{
    ++CurveTest::questions;
    return CurveTest::answer;
}
