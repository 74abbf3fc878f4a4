#pragma once

#include "core/anim/attribute_value.h"
#include "core/anim/attribute_value/parameter.h"
#include "core/database/attdict.h"
#include "core/database/elemdict.h"

// What the accessors of the attribute groups share. Each begins with one of these:
//
//     if (const vn_AttributeAccess at = vn_attributeToRead(elem, index, value))
//         ...
//
// An attribute's id is the f-curve type of the component that is asked for.
struct vn_AttributeAccess {
    __VN_Elem *elem = nullptr;
    const VN_ElemIdentity *identity = nullptr;
    VN_Attribute *attribute = nullptr;
    int id = -1;
    VN_AttributeValue *value = nullptr;

    explicit operator bool() const { return elem != nullptr; }
    template <class Record>
    Record *record() const
    {
        return static_cast<Record *>(elem->data);
    }
};

// The value has its type already. False: no such element or attribute
vn_AttributeAccess vn_attributeToRead(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index,
                                      VN_AttributeValue *value);

// The value has been brought into its range. False also when it may not be written, or is of another type and sameType
// asks for that
vn_AttributeAccess vn_attributeToWrite(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index,
                                       VN_AttributeValue *value, bool sameType);

// In the form that the attribute's type asks for; 1
int vn_attributeGive(const vn_AttributeAccess &at, double number);
int vn_attributeGiveText(const vn_AttributeAccess &at, const char *text);
double vn_attributeTake(const vn_AttributeAccess &at);

// Parameters of the element's record, by their f-curve type
int vn_attributeStaticGet(const vn_AttributeAccess &at);
int vn_attributeStaticSet(const vn_AttributeAccess &at, int coordSys);

// After a parameter was read: its readers don't know to which enumeration a value belongs
int vn_attributeNameChoice(const vn_AttributeAccess &at, int done);
