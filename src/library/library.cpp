// The shared library's own source: it joins the layers, which are linked in whole.
