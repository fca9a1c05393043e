import { createContext } from 'react'

/** Whether a board's shapes look as if drawn by hand. */
export const SketchContext = createContext(false)
