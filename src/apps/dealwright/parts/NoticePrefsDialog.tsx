/*
 * Reads the notice settings of one workspace through a query and shows a switch for each kind of
 * notice, one for the digest and, while that is on, a choice of how often it comes. There is no
 * button to save: a change is laid over the settings last read and written at once. The dialog
 * keeps no state of its own, so what the controls show is what the query holds.
 */
import { useQuery } from '@tanstack/react-query'
import { Dialog, DialogBody } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useCrm } from '../records/crm.ts'
import { type NoticePrefs, noticeKinds, noticePrefs, saveNoticePrefs } from './noticePrefs.ts'

/** Of what somebody hears here, and whether the morning's deals come by mail. */
export function NoticePrefsDialog({ onClose }: { onClose: () => void }) {
  const { workspaceId = '', userId } = useCrm()
  const query = useQuery(noticePrefs(workspaceId))
  return (
    <Dialog open isLive size="sm" title="Notifications" onOpenChange={onClose}>
      <DialogBody>
        <QueryView query={query} isEmpty={() => false}>
          {(prefs) => {
            // The settings are handed over whole, so a change of one field has to bring the others
            // along: with { email_digest: true }, muted and digest_frequency go as they were read.
            const save = (change: Partial<NoticePrefs>) =>
              void saveNoticePrefs(workspaceId, userId, { ...prefs, ...change })
            return (
              <div className="flex flex-col gap-3">
                {noticeKinds.map(({ key, label }) => (
                  <Field key={key} layout="row" label={label}>
                    <Switch
                      checked={!prefs.muted.includes(key)}
                      onCheckedChange={(isOn) => {
                        // The list holds what is switched off, so a switch is on while its key is
                        // absent. Taking the key out first keeps it from being listed twice: from
                        // ['reply'], switching off 'mention' gives ['reply', 'mention'], and
                        // switching it on again gives ['reply'].
                        const others = prefs.muted.filter((each) => each !== key)
                        save({ muted: isOn ? others : [...others, key] })
                      }}
                    />
                  </Field>
                ))}
                <Field
                  layout="row"
                  label="Email digest"
                  help="What closes and what is due of your own deals."
                >
                  <Switch
                    checked={prefs.email_digest}
                    onCheckedChange={(email_digest) => save({ email_digest })}
                  />
                </Field>
                {prefs.email_digest && (
                  <Select
                    aria-label="How often"
                    value={prefs.digest_frequency}
                    onValueChange={(digest_frequency) => save({ digest_frequency })}
                    options={[
                      { value: 'daily', label: 'Daily' },
                      { value: 'weekly', label: 'Weekly' },
                    ]}
                  />
                )}
              </div>
            )
          }}
        </QueryView>
      </DialogBody>
    </Dialog>
  )
}
