import { createContext, useCallback, useContext } from 'react'
import { writeNumber } from '#lib/numericText.ts'

/** How everything below writes figures, as in "de-DE": like the reader's own machine, unless an app says more. */
export const NumberLocaleContext = createContext(navigator.language)

/** Writes a figure with a fixed number of decimals, one unless told otherwise. */
export type WriteFixed = (value: number, decimals?: number) => string

export const plainFixed: WriteFixed = (value, decimals = 1) => value.toFixed(decimals)

export function useFixed(): WriteFixed {
  const locale = useContext(NumberLocaleContext)
  return useCallback((...figure) => writeNumber(plainFixed(...figure), locale), [locale])
}
