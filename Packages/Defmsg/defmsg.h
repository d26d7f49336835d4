#pragma once

#include "Packages/Errmsg/errmsg.h"

// Messages in the current language; a text that is missing becomes the sentence of GErrmsg_Messages.
class GDefmsg_Messages final : public GErrmsg_MessageProvider
{
public:
    static ErrorCode Create(GDefmsg_Messages** messages);
    ErrorCode Copy(GErrmsg_MessageProvider** messages) const override;

protected:
    CString Format(GErrmsg_Message message, std::span<const FormatValue> values) const override;
};
