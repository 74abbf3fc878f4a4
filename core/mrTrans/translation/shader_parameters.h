#pragma once

#include "core/database/playctrl.h"
#include "core/matter/scene_text.h"
#include "core/matter/udf.h"

// The parameters of one of the tracer's own shaders; or, when there is a shader of the user in its place, the parameters of
// that one, with the others as a block among them if it takes them over.
template <class WriteOwn>
void vn_writeShaderParameters(VN_ElemDict *dict, __VN_UDF *shader, const WriteOwn &writeOwn)
{
    if (!shader)
        return writeOwn();

    if (VN_udfUseDefault(shader)) {
        VN_mrpipeFPRINTF("\t\"vn_default\" {\n");
        writeOwn();
        VN_mrpipeFPRINTF("\t},\n");
    }
    VN_udfOutputToMI(dict, shader, VN_frameCurrent);
}
