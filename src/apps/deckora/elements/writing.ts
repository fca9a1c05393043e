import { createContext, useContext } from 'react'
import type { SlideElement } from '../model/slide.ts'

/** What somebody writes in an element, while they do. */
export interface Writing {
  /** Stores some keys of the element's content; what stood there before, where a colleague wrote meanwhile. */
  save: (
    element: SlideElement,
    content: Record<string, unknown>,
    seen?: Record<string, unknown>,
  ) => void
  end: () => void
  /** Where on the screen the element was opened. */
  at?: { x: number; y: number }
  /** All its words are selected: whoever types writes over them. */
  isNew?: boolean
}

/** Given to the one element that is being written in. */
export const WritingContext = createContext<Writing | undefined>(undefined)
export const useWriting = () => useContext(WritingContext)
