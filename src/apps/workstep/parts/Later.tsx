import { type ReactNode, useDeferredValue } from 'react'

/** Charts take longer to draw than all else of a screen. They come once the rest can be read, into a place of their size. */
export const Later = ({ children }: { children: ReactNode }) =>
  useDeferredValue(true, false) && children
