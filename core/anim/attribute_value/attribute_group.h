#pragma once

#include "core/anim/attribute_value.h"
#include "core/anim/attribute_value/parameter.h"
#include "core/database/attdict.h"
#include "core/database/elemdict.h"

// Shared by the accessors of the attribute groups. Each accessor begins with one of these functions:
//
//     if (const vn_AttributeAccess at = vn_attributeToRead(elem, index, value))
//         ...
//
// The id of an attribute is the f-curve type of the component that is read or written.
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

// Also sets the type of the value. False: no such element or attribute
vn_AttributeAccess vn_attributeToRead(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index,
                                      VN_AttributeValue *value);

// Also clamps the value to its range. False: no such element or attribute, or it can't be written
vn_AttributeAccess vn_attributeToWrite(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index,
                                       VN_AttributeValue *value);
// Also false if the value doesn't have the attribute's type
vn_AttributeAccess vn_attributeToWriteSameType(const VN_ElemIdentity *elem, const VN_AttGrpIndex *index,
                                               VN_AttributeValue *value);

// Store the result in the form that the attribute's type needs. They return 1, but 0 for a number if the attribute is a
// text
int vn_attributeStoreNumber(const vn_AttributeAccess &access, double number);
bool vn_attributeStoreText(const vn_AttributeAccess &access, const char *text);
double vn_attributeNumber(const vn_AttributeAccess &access); // the number to be written

// Read and write the parameter of the element's record that has the attribute's f-curve type
int vn_attributeStaticGet(const vn_AttributeAccess &access);
int vn_attributeStaticSet(const vn_AttributeAccess &access, int coordSys);

// To be called after a parameter was read: sets the enumeration of an enumerated value, which functions that read
// parameters don't know
int vn_attributeSetEnumeration(const vn_AttributeAccess &access, int done);
