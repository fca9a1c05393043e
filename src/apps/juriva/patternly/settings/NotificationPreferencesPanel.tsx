/*
 * Shows a table of notification events against channels, with a switch in each cell that saves at
 * once; there is no save button. What the signed-in person has stored is laid over defaults, so
 * events without a stored row appear too. The rows come from the fixed list of events, not from
 * the stored data, which is why QueryView is told that the result is never empty.
 */
import { useQuery } from '@tanstack/react-query'
import { Bell, Mail } from 'lucide-react'
import { Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { usePatternly } from '../parts/usePatternly.ts'
import {
  notificationEvents,
  notificationPreferences,
  savePreference,
} from '../records/notificationPreferences.ts'

/**
 * Each key is also the name of the boolean in a preference. as const keeps the keys literal, so
 * that chosen[key] is typed as that boolean.
 */
const channels = [
  { key: 'in_app', label: 'In-app', icon: Bell },
  { key: 'email', label: 'Email', icon: Mail },
] as const

/** What reaches oneself, and where. Colleagues choose their own. */
export function NotificationPreferencesPanel() {
  const { userId } = usePatternly()
  const query = useQuery(notificationPreferences(userId))
  return (
    <Section
      title="Notification preferences"
      description="Choose what you want to be notified about, and where."
    >
      <QueryView query={query} failure="Your choices could not be loaded." isEmpty={() => false}>
        {(stored) => (
          <table className="w-full max-w-2xl">
            <thead>
              <tr className="border-b text-left text-muted-foreground text-xs">
                <th className="py-2 font-medium">Event</th>
                {channels.map(({ key, label, icon: Icon }) => (
                  <th key={key} className="w-20 py-2 font-medium">
                    <Icon aria-hidden className="mr-1 inline size-3.5" />
                    {label}
                  </th>
                ))}
              </tr>
            </thead>
            <tbody className="divide-y">
              {notificationEvents.map((event) => {
                // Undefined as long as nothing is stored for this event.
                const own = stored.find(({ event_type }) => event_type === event.key)
                // By default in-app is on and e-mail off. A switch saves the whole preference, not
                // just its own channel: turning e-mail on for an untouched event sends in_app true
                // and email true, which stores the default along with the choice.
                const chosen = own ?? { event_type: event.key, in_app: true, email: false }
                return (
                  <tr key={event.key}>
                    <td className="py-2.5 pr-4">
                      <p className="font-medium">{event.label}</p>
                      <p className="text-muted-foreground text-xs">{event.description}</p>
                    </td>
                    {channels.map(({ key, label }) => (
                      <td key={key}>
                        <Switch
                          aria-label={`${event.label}: ${label}`}
                          checked={chosen[key]}
                          onCheckedChange={(isOn) =>
                            void savePreference({ ...chosen, [key]: isOn })
                          }
                        />
                      </td>
                    ))}
                  </tr>
                )
              })}
            </tbody>
          </table>
        )}
      </QueryView>
    </Section>
  )
}
