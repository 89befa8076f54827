# The commands of this repository. Everything lands in build/.

BUILD ?= build
JOBS ?= $(shell nproc)
CMAKE_FLAGS ?=

all: configure
	cmake --build $(BUILD) -j $(JOBS)

configure: setup
	@cmake -S . -B $(BUILD) -G Ninja $(CMAKE_FLAGS)

plugin: configure
	cmake --build $(BUILD) -j $(JOBS) --target Ombrel ombrel-host

# Lets a voice speak through a chord, as a host would do it.
run: plugin
	$(BUILD)/ombrel-host $(BUILD)/Ombrel.so resources/audio/chord.wav resources/audio/voice.wav \
	    --set Volume=0.3 --output $(BUILD)/vocoded.wav

# Where hosts look for the plug-ins of a user.
install: plugin
	install -D -m 755 $(BUILD)/Ombrel.so $(HOME)/.vst/Ombrel.so
	install -D -m 755 $(BUILD)/Ombrel.so $(HOME)/.vst3/Ombrel.vst3/Contents/x86_64-linux/Ombrel.so
	@echo "Installed for VST 2.4 in $(HOME)/.vst and for VST 3 in $(HOME)/.vst3"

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

.PHONY: all configure plugin run install setup test check-format format clean
