/*
 * Defines the functions of camera_properties.h as a table, one macro row for each property, with
 * its value type or curve types and short names. The ANIMATED rows belong to properties that also
 * have curve functions in the header, the VALUE rows to those that can only be read and set.
 */
#include "sceneapi/camera_properties.h"

#include "sceneapi/camera.h"
#include "sceneapi/property_table.h"

// The value type must agree with the header, which declares short here. Vector rows name the curve
// type of x alone, while pair rows name both.
ANIMATED(camera, Visible, short, VN_FCV_CAMERA_VISIBLE, "camvis")
ANIMATED_VECTOR(camera, Position, VN_FCV_CAMERA_POSITION_X, "cmetn", "x", "y", "z")
ANIMATED_VECTOR(camera, Interest, VN_FCV_CAMERA_INTEREST_X, "cmiet", "x", "y", "z")
ANIMATED(camera, Roll, float, VN_FCV_CAMERA_ROLL, "cmroll")
ANIMATED(camera, FieldOfView, float, VN_FCV_FIELD_OF_VIEW, "cmfov")
ANIMATED(camera, Near, float, VN_FCV_CAMERA_NEAR, "cmnear")
ANIMATED(camera, Far, float, VN_FCV_CAMERA_FAR, "cmfar")
ANIMATED(camera, FocalLength, float, VN_FCV_FOCAL_LENGTH, "cmffcl")
ANIMATED(camera, FStop, float, VN_FCV_CAMERA_F_STOP, "cmfstp")
ANIMATED(camera, NearFocus, float, VN_FCV_NEAR_FOCUS, "cmfnfc")
ANIMATED(camera, FarFocus, float, VN_FCV_FAR_FOCUS, "cmfffc")
ANIMATED(camera, OutOfFocus, float, VN_FCV_OUT_OF_FOCUS, "cmfout")
ANIMATED(camera, Coc, float, VN_FCV_CONFUSION_CIRCLE, "cmfcoc")
ANIMATED(camera, ProjPlaneDistance, float, VN_FCV_PLANE_DISTANCE, "cmpdst")
ANIMATED_PAIR(camera, ProjPlaneSize, VN_FCV_PLANE_SIZE_X, "cmpszx", VN_FCV_PLANE_SIZE_Y, "cmpszy")
ANIMATED_PAIR(camera, ProjPlaneOffset, VN_FCV_PLANE_OFFSET_X, "cmpofx", VN_FCV_PLANE_OFFSET_Y, "cmpofy")
ANIMATED(camera, ProjPlaneActive, short, VN_FCV_PLANE_ACTIVE, "cmpact")
VALUE(camera, AutoFieldOfView, short, VN_FCV_AUTO_FIELD_OF_VIEW, "cmafov")
VALUE(camera, DepthOfFieldType, int, VN_FCV_DEPTH_OF_FIELD, "cmdoft")
