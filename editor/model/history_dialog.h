#pragma once

void VN_historySetup(); // how many steps can be undone
