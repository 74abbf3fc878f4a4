#pragma once

void VN_infoIrix();      // system information dialog, returns when closed
