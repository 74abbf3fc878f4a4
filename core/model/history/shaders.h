#pragma once

struct __VN_UDF;

// Shaders leave the scene when a dialog has edited them: copies take their places (vn_udfSettle).

// Before that. Owners as for VN_edAddUDF; of the scene itself only the shader of the air
void vn_shaderSaveHistory(void *owner, int ownerChapter, const __VN_UDF *former, const __VN_UDF *edited);
void vn_sceneSaveHistoryShaders(); // those of its pictures and cameras, all together

// Before the keys of a shader's values change while the shader stays
void vn_shaderSaveHistoryKeys(const __VN_UDF *shader);
