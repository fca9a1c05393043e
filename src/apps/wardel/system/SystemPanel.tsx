/*
 * Switches feature flags, edits system settings, and saves or restores all settings as a JSON
 * file. Flags are read from and written to their table directly, while export and restore go
 * through database functions. A restore runs in strict order: parse, check each entry, ask, write,
 * then reload the page. Because the reload would wipe a message shown before it, the number of
 * restored settings is left in session storage and told when the panel mounts again.
 */
import { useQuery } from '@tanstack/react-query'
import { Download, Upload } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { type Json, supabase } from '#core/data/client.ts'
import { dataOf } from '#core/data/errors.ts'
import { callDatabase } from '#core/data/functions.ts'
import { tableQuery } from '#core/data/queries.ts'
import { write } from '#core/data/write.ts'
import { saveTextFile } from '#core/files/saveTextFile.ts'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { toast } from '#core/ui/toast.tsx'
import { localToday } from '#lib/day.ts'
import { ListField } from '../parts/ListField.tsx'
import { NotInForce, SettingForm } from '../parts/SettingForm.tsx'
import { mistakeIn, settingRules } from '../parts/settingRules.ts'
import { useSetting } from '../parts/useSetting.ts'

/**
 * A null result becomes an empty list, so the view can map over it without a check.
 */
const flags = tableQuery({
  key: ['admin-feature-flags'],
  tables: ['admin_feature_flags'],
  read: async () => dataOf(await supabase.from('admin_feature_flags').select().order('key')) ?? [],
})
type Flag = { id: string; key: string; enabled: boolean }

/**
 * Help texts by flag key. A flag without an entry simply gets no help.
 */
const descriptions: Record<string, string> = {
  maintenance_mode:
    'Lets only super administrators in. Everyone else sees the message below over their open page, and goes on afterwards.',
}

/**
 * Sets one flag, and describes the cached list as it should look afterwards by way of expect.
 */
const switchFlag = ({ id, key }: Flag, enabled: boolean) =>
  write<void>({
    run: async () => {
      // An update that matches no row is no error to the database. Selecting the ids of the
      // changed rows makes that case visible.
      const rows = dataOf(
        await supabase.from('admin_feature_flags').update({ enabled }).eq('id', id).select('id'),
      )
      // Exactly one row must have changed. Zero rows would otherwise be announced as a success
      // although the flag stayed as it was.
      if (rows?.length !== 1) throw new Error('This flag is no longer there.')
    },
    changes: ['admin_feature_flags', 'admin_audit_log'],
    success: `${key} ${enabled ? 'enabled' : 'disabled'}`,
    failure: 'Failed to update flag',
    expect: {
      key: flags.queryKey,
      // Replaces the one flag by a changed copy and keeps the order and the other entries. If the
      // list isn't cached, the result is undefined.
      update: (list) =>
        (list as Flag[] | undefined)?.map((flag) => (flag.id === id ? { ...flag, enabled } : flag)),
    },
  })

/**
 * Saves what the database function returns as indented JSON. It is the array form that
 * restoreSettings expects to read back.
 */
async function exportSettings() {
  const rows = await callDatabase('export_app_settings', {})
  const text = JSON.stringify(rows, null, 2)
  saveTextFile(`wardel-settings-${localToday()}.json`, text, 'application/json')
  toast.success('Settings exported')
}

/** All settings of a file, or none. */
async function restoreSettings(file: File) {
  // A file that can't be read or parsed becomes undefined, which then fails the array check, so
  // broken JSON and JSON of the wrong shape end in the same message.
  const content: unknown = await file
    .text()
    .then(JSON.parse)
    .catch(() => undefined)
  if (!Array.isArray(content)) return void toast.error('Invalid settings file')
  // Each entry is checked before anything is written, and the first mistake found is the one
  // shown. One bad entry among twenty therefore turns down the whole file.
  const mistake = content.map(mistakeIn).find(Boolean)
  if (mistake) return void toast.error('Invalid settings file', { description: mistake })
  const agreed = await confirm({
    title: 'Restore these settings?',
    description: `${content.length} settings of the file take the place of those that stand now. AI keys are not part of it.`,
    confirmLabel: 'Restore',
    destructive: true,
  })
  if (!agreed) return
  // The database function receives the whole list in a single call and answers with the number of
  // settings restored.
  const count = await write({
    run: () => callDatabase('restore_app_settings', { p_settings: content as Json }),
    changes: ['app_settings'],
  })
  // Much of the page was set up with the old ones. What is told now would be gone with it.
  sessionStorage.setItem(restored, String(count))
  // Has to come after the count is stored. Session storage outlives a reload of the same tab,
  // whereas the state of the page does not.
  location.reload()
}
/**
 * Key under which the count waits in session storage between the reload and the next mount.
 */
const restored = 'wardel-restored-settings'

/**
 * Removes the count as soon as it is read, so the message appears once and not at each later
 * visit. The test against null, not for a truthy value, means that a stored 0 is told as well.
 */
function tellOfRestoring() {
  const count = sessionStorage.getItem(restored)
  sessionStorage.removeItem(restored)
  if (count !== null) toast.success(`Restored ${count} settings`)
}

/** Maintenance, what holds for the whole system, and a copy of all settings. */
export default function SystemPanel() {
  const query = useQuery(flags)
  const setting = useSetting('system_settings', settingRules.system_settings)
  // The file input is hidden; the restore button clicks it through this ref to open the file
  // picker.
  const input = useRef<HTMLInputElement>(null)
  // The empty dependency list runs this after mounting and not on every render. Should it run
  // twice, the second time finds nothing stored and stays silent.
  useEffect(tellOfRestoring, [])
  // Needs the flag to be both present and enabled. While the flags load this is undefined, and no
  // notice is shown.
  const isClosed = query.data?.some(({ key, enabled }) => key === 'maintenance_mode' && enabled)
  return (
    <div className="flex max-w-3xl flex-col gap-8">
      <Section title="Feature flags">
        {isClosed && (
          <Notice tone="warning">
            The system is closed for maintenance. Only super administrators get in.
          </Notice>
        )}
        <QueryView query={query} failure="The flags could not be loaded.">
          {(list) => (
            <SettingList>
              {list.map((flag) => (
                <Field
                  key={flag.id}
                  layout="row"
                  label={<span className="font-mono text-xs">{flag.key}</span>}
                  help={descriptions[flag.key]}
                >
                  <Switch
                    checked={flag.enabled}
                    onCheckedChange={(enabled) => void switchFlag(flag, enabled)}
                  />
                </Field>
              ))}
            </SettingList>
          )}
        </QueryView>
      </Section>
      <Section title="System settings">
        <SettingForm label="System settings" setting={setting}>
          {(values, edit) => (
            <SettingList>
              <Field label="Maintenance message" name="maintenanceMessage">
                <Textarea
                  name="maintenanceMessage"
                  value={values.maintenanceMessage}
                  onChange={(event) => edit({ maintenanceMessage: event.target.value })}
                />
              </Field>
              <Field
                layout="row"
                name="apiRateLimit"
                label={
                  <span className="flex items-center gap-2">
                    API calls an hour <NotInForce />
                  </span>
                }
              >
                <Input
                  name="apiRateLimit"
                  inputMode="numeric"
                  className="w-28 text-right tabular-nums"
                  value={values.apiRateLimit}
                  onValueChange={(apiRateLimit) => edit({ apiRateLimit })}
                />
              </Field>
              <ListField
                name="webhooks"
                label={
                  <span className="flex items-center gap-2">
                    Webhooks <NotInForce />
                  </span>
                }
                help="One address a line."
                value={values.webhooks}
                onChange={(webhooks) => edit({ webhooks })}
              />
            </SettingList>
          )}
        </SettingForm>
      </Section>
      <Section title="Backup" description="All settings of the suite in one file.">
        <Card className="flex flex-wrap gap-2">
          <Button variant="outline" onClick={exportSettings}>
            <Download aria-hidden /> Export all settings
          </Button>
          <Button variant="outline" onClick={() => input.current?.click()}>
            <Upload aria-hidden /> Restore from a file…
          </Button>
          <input
            ref={input}
            type="file"
            accept=".json"
            hidden
            aria-label="Settings file"
            onChange={(event) => {
              // Closing the picker without a choice leaves no file, and nothing happens then.
              const [file] = event.target.files ?? []
              // Emptied so that choosing the same file again still counts as a change, for
              // instance after correcting it. The file has to be taken out first, because clearing
              // the value also empties the input's list of files.
              event.target.value = ''
              // The handler doesn't wait for the restore; the catch keeps a failed one from ending
              // as an unhandled rejection.
              if (file) void restoreSettings(file).catch(() => {})
            }}
          />
        </Card>
      </Section>
    </div>
  )
}
