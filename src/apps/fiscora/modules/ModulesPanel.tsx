import { Ellipsis, RotateCcw } from 'lucide-react'
import { useRef, useState } from 'react'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { EmptyHint } from '#core/ui/EmptyState.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuItem, MenuSeparator } from '#core/ui/Menu.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { Tooltip } from '#core/ui/Tooltip.tsx'
import { financeModules } from '../frame/sections.ts'
import { financeToast } from '../kit/financeToast.ts'
import { useConfirm } from '../kit/useConfirm.ts'
import { ModuleHistory } from './ModuleHistory.tsx'
import { useModulePrefs } from './modulePrefs.ts'
import { type FinanceModule, filterModules, maturities, tiers } from './modules.ts'
import { readPreset } from './preset.ts'

const filters = [
  { value: 'all', label: 'All' },
  { value: 'ready', label: 'Ready' },
  { value: 'beta', label: 'Beta' },
  { value: 'alpha', label: 'Alpha' },
  { value: 'hidden', label: 'Hidden' },
]

/** Which modules the user sees in the open company, and what was changed about that. */
export default function ModulesPanel() {
  const prefs = useModulePrefs()
  const [filter, setFilter] = useState('all')
  const shown = filterModules(financeModules, filter)
  const groups = [...new Set(shown.map(({ group }) => group))]

  return (
    <>
      <div className="flex items-center justify-between gap-4">
        <SegmentedControl
          label="Modules to show"
          options={filters}
          value={filter}
          onValueChange={setFilter}
        />
        <PanelMenu prefs={prefs} />
      </div>
      <div className="mt-4">
        {shown.length === 0 && (
          <EmptyHint icon={Ellipsis} title="No modules here" hint="Choose another kind above." />
        )}
        {groups.map((group) => (
          <SettingList key={group} title={group}>
            {shown
              .filter((module) => module.group === group)
              .map((module) => (
                <ModuleRow key={module.id} module={module} prefs={prefs} />
              ))}
          </SettingList>
        ))}
        <SettingList title="For developers">
          <Switch
            label="Developer mode"
            description="Also offers modules that are kept hidden from everyone else."
            checked={prefs.developerMode}
            onCheckedChange={(on) => void prefs.setDeveloperMode(on)}
          />
        </SettingList>
      </div>
      <ModuleHistory />
    </>
  )
}

type Prefs = ReturnType<typeof useModulePrefs>

function ModuleRow({ module, prefs }: { module: FinanceModule; prefs: Prefs }) {
  const { id, label, maturity, tier } = module
  const known = maturities[maturity]
  return (
    <div className="flex min-h-13 items-center gap-3">
      <div className="flex min-w-0 flex-1 items-center gap-2">
        <span className="truncate font-medium">{label}</span>
        <Tooltip content={known.description}>
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what the word means has to be reachable by keyboard. */}
          <span tabIndex={0} className="rounded-sm">
            <Badge tone={maturity === 'complete' ? 'outline' : 'warning'}>{known.label}</Badge>
          </span>
        </Tooltip>
        <span className="text-muted-foreground text-xs">{tiers[tier]}</span>
      </div>
      {prefs.isOverridden(id) && (
        <IconButton
          icon={RotateCcw}
          size="icon-sm"
          label={`Reset ${label} to its default`}
          onClick={() => prefs.clearOverride(id)}
        />
      )}
      <Switch
        aria-label={label}
        checked={prefs.isVisible(id)}
        onCheckedChange={(on) => void prefs.setEnabled(id, on)}
      />
    </div>
  )
}

function PanelMenu({ prefs }: { prefs: Prefs }) {
  const confirm = useConfirm()
  const file = useRef<HTMLInputElement>(null)

  const importPreset = async (chosen: File | undefined) => {
    if (!chosen) return
    const preset = readPreset(
      await chosen.text(),
      financeModules.map(({ id }) => id),
    )
    if (preset) void prefs.importPreset(preset)
    else financeToast.error('This file holds no module switches.')
  }
  const resetAll = async () => {
    const isSure = await confirm({
      title: 'Reset all modules?',
      description: 'Every module goes back to its default, and developer mode is turned off.',
      confirmLabel: 'Reset',
    })
    if (isSure) void prefs.resetAll()
  }

  return (
    <>
      <DropdownMenu
        align="end"
        trigger={<IconButton icon={Ellipsis} label="Change all modules" variant="outline" />}
      >
        <MenuItem onClick={() => void prefs.enableReady()}>Enable all Ready modules</MenuItem>
        <MenuItem onClick={() => void prefs.enableAll()}>Enable everything</MenuItem>
        <MenuSeparator />
        <MenuItem onClick={() => file.current?.click()}>Import a preset…</MenuItem>
        <MenuItem
          onClick={() =>
            saveTextFile(
              'fiscora-modules.json',
              JSON.stringify({ modules: prefs.preset }, null, 2),
              'application/json',
            )
          }
        >
          Save as a preset
        </MenuItem>
        <MenuSeparator />
        <MenuItem onClick={resetAll}>Reset to defaults…</MenuItem>
      </DropdownMenu>
      <input
        ref={file}
        type="file"
        accept="application/json,.json"
        hidden
        onChange={(event) => {
          void importPreset(event.target.files?.[0])
          event.target.value = ''
        }}
      />
    </>
  )
}
