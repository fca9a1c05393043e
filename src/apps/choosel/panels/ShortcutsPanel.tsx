import { Keyboard } from 'lucide-react'
import { Kbd } from '#core/ui/Kbd.tsx'
import { SettingsCard, SettingsSectionHeader } from '../parts/SettingsCard.tsx'

const shortcuts: [label: string, ...keys: string[]][] = [
  ['Open the launcher', '⌘J'],
  ['Search', 'A – Z'],
  ['Open the best match', '↵'],
  ['Go from the search to the apps', '↓'],
  ['Move between apps', '←', '→', '↑', '↓'],
  ['First and last app', 'Home', 'End'],
  ['Open the selected app', '↵', 'Space'],
  ['Arrange the selected app', '⇧F10'],
  ['Clear the search, then close', 'Esc'],
]

export function ShortcutsPanel() {
  return (
    <SettingsCard>
      <SettingsSectionHeader
        icon={Keyboard}
        title="Keyboard Shortcuts"
        description="Navigate and control Choosel with your keyboard"
      />
      <dl className="divide-y">
        {shortcuts.map(([label, ...keys]) => (
          <div key={label} className="flex items-center justify-between gap-4 py-2">
            <dt>{label}</dt>
            <dd className="flex gap-1">
              {keys.map((key) => (
                <Kbd key={key} keys={key} />
              ))}
            </dd>
          </div>
        ))}
      </dl>
    </SettingsCard>
  )
}
