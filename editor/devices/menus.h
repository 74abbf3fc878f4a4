#pragma once

void VN_channelMenuInit();                     // check marks of menus 6512, 6519 from the channel setup
void VN_channelMenuSet(int menuId, int entry); // a click on one of them
