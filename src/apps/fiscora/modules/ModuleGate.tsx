import { EyeOff } from 'lucide-react'
import type { ReactNode } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { useCompanyContext } from '../frame/FinanceAppState.tsx'
import { financeModules } from '../frame/sections.ts'
import { FinanceStatePanel } from '../kit/states.tsx'
import { useModulePrefs } from './modulePrefs.ts'
import { maturities } from './modules.ts'

/** Shows a section, or the way to switch it on when the user has it switched off. */
export function ModuleGate({ section, children }: { section: string; children?: ReactNode }) {
  const { isVisible, setEnabled } = useModulePrefs()
  const { setActiveSection, setSettingsPanel } = useCompanyContext()
  const module = financeModules.find(({ id }) => id === section)
  if (!module || isVisible(section)) return children
  return (
    <div className="m-auto">
      <FinanceStatePanel
        icon={EyeOff}
        title={
          <span className="inline-flex items-center gap-2">
            {module.label} <Badge>{maturities[module.maturity].label}</Badge>
          </span>
        }
        description="This module is hidden in your workspace. Turn it on to start using it, or manage all modules from Settings."
        action={{ label: `Enable ${module.label}`, onClick: () => setEnabled(section, true) }}
        secondaryAction={{
          label: 'Open module settings',
          onClick: () => {
            setSettingsPanel('modules')
            setActiveSection('settings')
          },
        }}
      />
    </div>
  )
}
