import { createContext } from 'react'
import { useRequired } from '#core/ui/useRequired.ts'
import type { BoardControl } from './boardControl.ts'

export const BoardContext = createContext<BoardControl | undefined>(undefined)

/** The open board, for whatever stands on its screen. */
export const useBoard = (): BoardControl =>
  useRequired(BoardContext, 'useBoard must be used on an open board')
