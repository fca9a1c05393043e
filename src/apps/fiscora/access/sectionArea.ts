import { createContext } from 'react'
import type { FinanceArea } from './capabilities.ts'

/** The area of the books to which the section around a control belongs. */
export const SectionAreaContext = createContext<FinanceArea>('accounting')
