#pragma once

struct __VN_Model;

void VN_skeJointDraw(__VN_Model *joint, int drawCentre); // in the joint's frame
