# The test library and the standard headers that tests include are parsed once for all of them, which saves a third
# of the time. (Other files gain nothing.) Every file still includes what it needs: one build in CI goes without.
option(OMBREL_PRECOMPILED "Precompile the headers that most tests include" ON)

if(OMBREL_PRECOMPILED AND OMBREL_TESTS)
    set(empty ${PROJECT_BINARY_DIR}/precompiled.cpp)
    file(CONFIGURE OUTPUT ${empty} CONTENT "// A target needs a file.\n")
    add_library(precompiled OBJECT ${empty})
    target_link_libraries(precompiled PRIVATE GTest::gtest)
    target_precompile_headers(precompiled PRIVATE <gtest/gtest.h> <algorithm> <atomic> <cmath> <cstdint> <cstring>
        <functional> <memory> <string> <thread> <vector>)
    # The compiler takes them only for files that are compiled in the same way, and these are for programs.
    set_target_properties(precompiled PROPERTIES POSITION_INDEPENDENT_CODE OFF)
    target_compile_options(precompiled PRIVATE -fPIE)
endif()

function(ombrel_precompiled target)
    if(OMBREL_PRECOMPILED)
        target_precompile_headers(${target} REUSE_FROM precompiled)
        # ccache needs the first. GCC 12 forgets where the standard library turns the others off itself.
        target_compile_options(${target} PRIVATE
            -fpch-preprocess -Wno-array-bounds -Wno-stringop-overflow -Wno-stringop-overread)
    endif()
endfunction()
