import type { ReactNode } from 'react'
import type { FinanceArea } from '../access/capabilities.ts'
import { SectionAreaContext } from '../access/sectionArea.ts'
import { ModuleGate } from '../modules/ModuleGate.tsx'

interface SectionScreenProps {
  section: string
  area: FinanceArea
  children?: ReactNode
}

/** What stands around the screen of every section. */
export function SectionScreen({ section, area, children }: SectionScreenProps) {
  return (
    <SectionAreaContext value={area}>
      <ModuleGate section={section}>{children}</ModuleGate>
    </SectionAreaContext>
  )
}
