#!/usr/bin/env bash
# Lays out all code as .clang-format says. With --check it changes nothing, and fails on what it would change.
set -euo pipefail
cd "$(dirname "$0")/.."

# Its versions differ in small things, so everybody uses the same one.
command -v clang-format-14 >/dev/null || {
    echo "The program clang-format-14 isn't here. Debian 12 has it."
    exit 127
}
format() {
    find src tests bench tools \( -name '*.h' -o -name '*.cpp' \) -print0 |
        xargs -0 -n 40 -P "$(nproc)" clang-format-14 "$@"
}

if [ "${1:-}" != --check ]; then
    format -i
elif ! format --dry-run --Werror; then
    echo "This code is not laid out as .clang-format says. tools/format.sh mends it."
    exit 1
fi
