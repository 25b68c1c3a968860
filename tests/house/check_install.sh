#!/usr/bin/env bash
# Installs the library, builds a program that finds it as a package, and runs it.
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
cmake -S "$2" -B "$work/build" -G Ninja -DCMAKE_PREFIX_PATH="$work/prefix" >/dev/null
cmake --build "$work/build"
"$work/build/program"
