#pragma once

void VN_infoIrix(); // shows the system the program runs on; returns when the dialog is closed
