// Empty until the first real source of this folder arrives.
