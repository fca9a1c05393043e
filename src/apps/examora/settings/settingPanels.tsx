/*
 * Draws the settings of each tab from the rows in settingRows and saves each one on its own. A
 * panel waits for the settings query, then gives every row a control chosen by the row's kind,
 * choices and range and by the type of the current value. Text and number controls go through a
 * draft, while the others pass their new value straight to saving.
 */
import type { ComponentType } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Badge } from '#core/ui/Badge.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { clamp } from '#lib/number.ts'
import { PictureInput } from '../parts/PictureInput.tsx'
import { type SettingRow, type SettingTab, settingRows } from './settingRows.ts'
import { useExamoraSettings } from './useExamoraSettings.ts'

/** One group of settings. Each is stored as it is changed. */
function SettingPanel({ tab }: { tab: SettingTab }) {
  // The query is needed here just for QueryView, which holds the controls back; each control reads
  // the values through the same hook.
  const { query } = useExamoraSettings()
  return (
    <QueryView query={query}>
      {() => (
        <SettingList>
          {settingRows[tab].map((row) => (
            <Field key={row.name} layout="row" label={row.label} help={row.description}>
              <SettingControl row={row} />
            </Field>
          ))}
        </SettingList>
      )}
    </QueryView>
  )
}

/**
 * Typed by SettingTab, so a new tab without a panel fails to compile.
 */
export const panels: Record<SettingTab, ComponentType> = {
  general: () => <SettingPanel tab="general" />,
  branding: () => <SettingPanel tab="branding" />,
  'anti-cheat': () => <SettingPanel tab="anti-cheat" />,
  email: () => <SettingPanel tab="email" />,
  retention: () => <SettingPanel tab="retention" />,
}

function SettingControl({ row }: { row: SettingRow }) {
  const { settings, saveSettings } = useExamoraSettings()
  const { name, kind, range, choices, label } = row
  const value = settings[name]
  // Sends a single key, so saving one control doesn't write back the values of the others.
  const save = (next: string | number | boolean) => saveSettings({ [name]: next })
  // Called before the returns below because hooks have to run in the same order on each render,
  // even for rows that never use the draft.
  const draft = useDraft(String(value), (text) => {
    if (!range) return void save(text.trim())
    const [from, to] = range
    // Rounds before clamping, and turns unreadable text into 0 first. For a range of 1 to 1440,
    // "90.6" is saved as 91, "abc" as 1 and "2000" as 1440.
    void save(clamp(Math.round(Number(text)) || 0, from, to))
  })
  // Has to come before the boolean check, or a switch could appear for a setting that has no
  // effect.
  if (kind === 'none') return <Badge>Not in force</Badge>
  if (typeof value === 'boolean') return <Switch checked={value} onCheckedChange={save} />
  if (choices) {
    return (
      <Select className="w-48" options={[...choices]} value={String(value)} onValueChange={save} />
    )
  }
  if (kind === 'color') return <ColorButton label={label} value={String(value)} onChange={save} />
  if (kind === 'logo') return <PictureInput isLogo path={String(value)} onChange={save} />
  if (kind === 'long') return <Textarea className="w-80" rows={3} maxLength={2000} {...draft} />
  // What is left without a range is a single line of text.
  if (!range) return <Input className="w-60" maxLength={300} {...draft} />
  const [from, to, unit] = range
  return (
    <span className="flex items-center gap-2">
      <Input type="number" className="w-20 text-right" min={from} max={to} {...draft} />
      <span className="w-8 text-muted-foreground">{unit}</span>
    </span>
  )
}
