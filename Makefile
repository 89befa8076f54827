# The commands of this repository. Everything lands in build/.

BUILD ?= build
JOBS ?= $(shell nproc)
CMAKE_FLAGS ?=

all: setup
	cmake -S . -B $(BUILD) -G Ninja $(CMAKE_FLAGS)
	cmake --build $(BUILD) -j $(JOBS)

# Installs what is missing from Debian's packages.
setup:
	@tools/setup

test: all
	ctest --test-dir $(BUILD) --output-on-failure -j $(JOBS)

# Checks layout without changing anything; "make format" mends it.
check-format:
	@git ls-files '*.h' '*.cpp' | xargs clang-format --dry-run --Werror

format:
	@git ls-files '*.h' '*.cpp' | xargs clang-format -i

clean:
	rm -rf $(BUILD)

.PHONY: all setup test check-format format clean
