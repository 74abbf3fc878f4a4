#pragma once

struct __VN_UDF;

// When a dialog has edited a shader, a copy replaces it in the scene (vn_udfReplace).

// Call it before the replacement. The owner is given as to VN_edAddUDF. Of the scene's own shaders this saves only that
// of the atmosphere
void vn_shaderSaveHistory(void *owner, int ownerChapter, const __VN_UDF *former, const __VN_UDF *edited);
void vn_sceneSaveHistoryShaders(); // saves all shaders of the scene's pictures and cameras

// Call it before keys of a shader's values change while the shader stays
void vn_shaderSaveHistoryKeys(const __VN_UDF *shader);
