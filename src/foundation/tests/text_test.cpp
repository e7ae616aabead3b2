#include "text_foundation.h"

#include <gtest/gtest.h>

TEST(Text, IsFoundByItsNumber)
{
    EXPECT_EQ(CLoadStr(text::ProgramName), "Quillmark");
    EXPECT_EQ(CLoadStr(-1), "Language resource file not loaded correctly.");
}
