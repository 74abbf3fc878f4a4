#pragma once

void VN_infoIrix(); // what the program runs on, in a dialog; returns when it is closed
