#!/bin/bash
# Holds the library's exported names against tests/exports.txt: all must be there, and nothing else.
set -eu
library=$(realpath "$1") lister=$2
cd "$(dirname "$0")"
export LC_ALL=C

names() { "$lister" -T "$1" | awk '$4 == ".text" {print $NF}'; }

# The sixteen qvx_blas_lp64_ names are the core's own; an ELF library finds them there.
case $library in
  *.dll) present=$("$lister" -p "$library" | sed -n "/Name Pointer\] Table/,/^$/s/^\t\[.* //p") ;;
  *) present=$(names "$library"; names "${library%/*}/libqvx_core.so" | grep ^qvx_blas_lp64_) ;;
esac
diff --label exported <(sort -u <<<"$present") exports.txt
