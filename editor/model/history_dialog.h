#pragma once

void VN_historySetup(); // sets how many steps can be undone
