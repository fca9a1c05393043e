import { useCallback } from 'react'
import { writeNumber } from '#lib/numericText.ts'
import { useNotation } from './notation.ts'

/** Writes a figure with a fixed number of decimals, one unless told otherwise. */
export type WriteFixed = (value: number, decimals?: number) => string

export const plainFixed: WriteFixed = (value, decimals = 1) => value.toFixed(decimals)

export function useFixed(): WriteFixed {
  const { locale } = useNotation()
  return useCallback((...figure) => writeNumber(plainFixed(...figure), locale), [locale])
}
