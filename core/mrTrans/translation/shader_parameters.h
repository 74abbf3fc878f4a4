#pragma once

#include "core/database/playctrl.h"
#include "core/matter/scene_text.h"
#include "core/matter/udf.h"

// Writes the parameters of one of the tracer's own shaders. If the user has set another shader in its place, writes
// that shader's parameters, which include the own ones as a block if the shader accepts them.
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
