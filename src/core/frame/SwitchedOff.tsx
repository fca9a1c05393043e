import { Power } from 'lucide-react'
import { AppIcon } from '#core/apps/AppIcon.tsx'
import type { SuiteApp } from '#core/apps/suiteApps.ts'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { WindowFrame } from './WindowFrame.tsx'

/** Where the address of an app leads that an administrator has switched off for everyone. */
export const SwitchedOff = ({ app: { id, title } }: { app: SuiteApp }) => (
  <WindowFrame name={title} mark={<AppIcon appId={id} className="size-5" />}>
    <EmptyState
      icon={Power}
      title={`${title} is switched off`}
      description="An administrator has switched it off for everyone. Nothing in it is lost."
      className="m-auto"
    />
  </WindowFrame>
)
