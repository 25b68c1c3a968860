#!/usr/bin/env bash
# Installs the library, builds programs that find it as a package, and runs them: one that uses
# every public header, and that of the README.
# Usage: check_install.sh BUILD PROGRAM
set -euo pipefail
work=$(mktemp -d)
trap 'rm -rf "$work"' EXIT
cmake --install "$1" --prefix "$work/prefix" >/dev/null
library=$(find "$work/prefix" -name libsurveyjob.so)
hidden=$(nm -DC --defined-only "$library" | cut -d ' ' -f 3- |
  grep -E '^((vtable|typeinfo|typeinfo name|VTT) for )?(surveyjob|std|__gnu_cxx)::' || true)
if [ -n "$hidden" ]; then
  echo "The library exports what no public header declares:"
  head -20 <<<"$hidden"
  exit 1
fi
sed -n '/^```cpp$/,/^```$/{/^```/!p}' "$2/../../README.md" >"$work/readme.cpp"
cmake -S "$2" -B "$work/build" -G Ninja -DCMAKE_PREFIX_PATH="$work/prefix" \
  -DREADME_PROGRAM="$work/readme.cpp" >/dev/null
cmake --build "$work/build"
"$work/build/program"
cd "$work"
if command -v clang++ >/dev/null; then  # which reads templates in its own way
  clang++ -std=c++20 -isystem prefix/include -fsyntax-only "$2/program.cpp"
fi
build/readme
