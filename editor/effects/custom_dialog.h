#pragma once

void VN_customShaderballRefresh();                          // nothing without a preview
