/*
 * Lets a person switch the animation of connections and go back to the sample workflows. Both go
 * through change from useDrawings, which merges the given part into the stored drawings, so a
 * reset leaves the animation setting as it was. The switch has no state of its own: it shows what
 * the drawings say.
 */
import { RotateCcw, Waves } from 'lucide-react'
import type { ReactNode } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import type { Icon } from '#core/ui/icon.ts'
import { Switch } from '#core/ui/Switch.tsx'
import { sampleWorkflows } from '../model/samples.ts'
import { useDrawings } from '../useDrawings.ts'

interface SettingsRowProps {
  icon: Icon
  title: string
  description: string
  children: ReactNode
}

/**
 * The icon gets a capital letter on the way in, because JSX takes a lowercase tag for an HTML
 * element.
 */
const SettingsRow = ({ icon: Icon, title, description, children }: SettingsRowProps) => (
  <div className="flex items-center gap-3">
    <Icon aria-hidden className="size-5 text-muted-foreground" />
    <div className="min-w-0 flex-1">
      <p className="font-medium">{title}</p>
      <p className="text-muted-foreground text-xs">{description}</p>
    </div>
    {children}
  </div>
)

export default function RunnelSettings() {
  const { animateConnections, change } = useDrawings()
  const reset = async () => {
    // Nothing is touched until the person has answered, and a refusal leaves the drawings as they
    // are.
    const agreed = await confirm({
      title: 'Begin again with the samples?',
      description: 'Your own drawings on this device are deleted.',
      confirmLabel: 'Begin again',
      destructive: true,
    })
    // Replaces the whole list, so changes made to the samples go along with the person's own
    // workflows.
    if (agreed) change({ workflows: sampleWorkflows })
  }
  return (
    <div className="max-w-2xl">
      <SettingList>
        <SettingsRow
          icon={Waves}
          title="Animate connections"
          description="A dot runs along the lines of what is selected."
        >
          <Switch
            aria-label="Animate connections"
            checked={animateConnections}
            onCheckedChange={(next) => change({ animateConnections: next })}
          />
        </SettingsRow>
        <SettingsRow
          icon={RotateCcw}
          title="Samples"
          description="Drawings are kept on this device, for you alone."
        >
          <Button variant="outline" size="sm" onClick={reset}>
            Begin again
          </Button>
        </SettingsRow>
      </SettingList>
    </div>
  )
}
