#pragma once

#include "platform/tests/test_folder.h"

using TemporaryFolder = TestFolder;
