/*
 * Lets somebody choose how often a digest comes and which events are mailed to them. The
 * preferences come from usePreferences through QueryView, and each change of the select or of a
 * switch is saved at once, without a button to submit. The switches are drawn from one table of
 * events, whose keys are also the keys of the stored choices.
 */
import { Bell } from 'lucide-react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { EmptyState } from '#core/ui/EmptyState.tsx'
import { Field } from '#core/ui/Field.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useFundraiseState } from '../records/fundraise.ts'
import { type Digest, digests, usePreferences } from './preferences.ts'

/**
 * Key, label and help of each switch. The key is what the choice is stored under: change it, and
 * an earlier choice is no longer found, so the switch shows as on again.
 */
const events = [
  ['investor_added', 'Investor added', 'Somebody new is in the round'],
  ['activity_logged', 'Activity logged', 'A colleague spoke with an investor'],
  ['meeting_scheduled', 'Meeting planned', 'A meeting with an investor stands in the calendar'],
  ['commitment_received', 'Commitment received', 'Somebody commits an amount, or more'],
  ['wire_received', 'Wire received', 'Money arrives'],
  ['email_replied', 'Letter answered', 'An investor answers one of your letters'],
  ['email_failed', 'Letter not delivered', 'A letter came back or was not sent'],
  ['document_viewed', 'Document opened', 'An investor opens a document for the first time'],
  ['document_asked', 'Access asked for', 'An investor would like to read a document'],
] as const

/** What somebody is written about, and how often. The bell shows all of it. */
export default function NotificationSettings() {
  const { workspaceId } = useFundraiseState()
  const { query, save } = usePreferences()
  // The query is disabled while there is no workspace, so there would be no preferences to draw.
  // The check comes after both hooks, which must run in the same order on every render.
  if (!workspaceId) {
    return <EmptyState icon={Bell} title="Sign in to choose what you are written about" />
  }
  // An event without an entry counts as mailed, so the switch starts as on. Saving replaces the
  // events as a whole, which is why the present ones are spread in first. With events empty,
  // switching off wire_received saves { wire_received: { email: false } }, and the other events
  // stay on because they are still absent. The digest is saved alone and leaves the events as they
  // were.
  return (
    <QueryView query={query} failure="Your choice could not be loaded.">
      {(preferences) => (
        <>
          <SettingList>
            <Field
              layout="row"
              label="Activity Digest"
              help="How often to receive activity summaries"
            >
              <Select
                className="w-36"
                value={preferences.digest}
                onValueChange={(digest) => void save({ digest })}
                options={Object.entries(digests).map(([value, label]) => ({
                  value: value as Digest,
                  label,
                }))}
              />
            </Field>
          </SettingList>
          <SettingList title="By e-mail">
            {events.map(([key, label, help]) => (
              <Field key={key} layout="row" label={label} help={help}>
                <Switch
                  checked={preferences.events[key]?.email ?? true}
                  onCheckedChange={(email) =>
                    void save({
                      events: {
                        ...preferences.events,
                        [key]: { ...preferences.events[key], email },
                      },
                    })
                  }
                />
              </Field>
            ))}
          </SettingList>
          <p className="mt-3 text-muted-foreground">
            Push and Slack are not in force. The bell shows everything.
          </p>
        </>
      )}
    </QueryView>
  )
}
