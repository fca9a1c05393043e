import { createContext } from 'react'
import { useRequired } from '#core/ui/useRequired.ts'
import type { ScrivanaUiState } from './uiState.ts'

const OverlayContext = createContext<ScrivanaUiState | undefined>(undefined)

export const ScrivanaOverlayProvider = OverlayContext.Provider

/** What is open around the document, with the ways to open and close it. */
export const useScrivanaOverlayContext = (): ScrivanaUiState =>
  useRequired(
    OverlayContext,
    'useScrivanaOverlayContext must be used within ScrivanaOverlayProvider',
  )
