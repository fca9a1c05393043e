/*
 * Shows one person's notification choices in a workspace and writes each change straight away. The
 * stored rows come from a list query, and preferenceFor lays them over the defaults of each event,
 * so an event without a row still has values to show. The upper card switches a channel for all
 * events at once, while the cards below hold one row per event, grouped by category. Every control
 * goes through the local set function, which passes the keys, the partial choice and the loaded
 * rows to setEventPreferences. The component keeps no state of its own: what the controls show is
 * worked out from the loaded rows on each render.
 */
import { useAuth } from '#core/session/AuthProvider.tsx'
import { Card } from '#core/ui/Card.tsx'
import { Page, Section } from '#core/ui/Page.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Select } from '#core/ui/Select.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import {
  digestFrequencies,
  notificationCategories,
  notificationEvents,
} from '#lib/marketing/noticeEvents.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import {
  noticeChannels,
  notificationPreferences,
  preferenceFor,
  setEventPreferences,
} from './notificationPreferences.ts'

/**
 * The keys of all events, worked out once when the module loads, for the switches that change a
 * channel everywhere.
 */
const everything = notificationEvents.map(({ key }) => key)

/** How each person wants to hear of what happens. */
export default function NotificationPreferencesManager() {
  const { workspaceId } = useMarketing()
  const { user } = useAuth()
  const { query } = notificationPreferences.useList(workspaceId)
  // Having no rows is a normal state here, since somebody who never chose anything has none. That
  // is why isEmpty is fixed to false: the controls must appear with the defaults instead of an
  // empty message.
  return (
    <Page className="[&>*]:max-w-4xl">
      <QueryView query={query} isEmpty={() => false} failure="Your choices could not be loaded.">
        {(stored) => {
          // The choice holds only the fields that change. The rows loaded for this render go along
          // with it, because setEventPreferences fills in the other fields from them.
          const set = (
            keys: readonly string[],
            choice: Parameters<typeof setEventPreferences>[3],
            success?: string,
          ) => {
            // Both ids are part of the key that the rows are upserted on, so nothing is written
            // until both are known.
            if (workspaceId && user)
              void setEventPreferences(workspaceId, user.id, keys, choice, stored, success)
          }
          return (
            <>
              <Section
                title="All at once"
                description="These are your own. Colleagues choose for themselves."
              >
                <Card className="flex flex-wrap items-center gap-x-8 gap-y-3">
                  {noticeChannels.map(({ key, label }) => {
                    // On as soon as a single event has the channel on. With email on for 1 event
                    // of 10 the switch shows on; turning it off writes false for all 10, and
                    // turning it on again writes true for all 10, not just for the first one.
                    // Muting plays no part in this.
                    const isOn = notificationEvents.some(
                      (event) => preferenceFor(event, stored)[key],
                    )
                    return (
                      <Switch
                        key={key}
                        label={label}
                        checked={isOn}
                        onCheckedChange={(on) =>
                          set(
                            everything,
                            { [key]: on },
                            `${label} notifications ${on ? 'enabled' : 'disabled'}`,
                          )
                        }
                      />
                    )
                  })}
                </Card>
              </Section>
              {notificationCategories.map((category) => (
                <Section key={category.key} title={`${category.icon} ${category.label}`}>
                  <Card className="divide-y p-0">
                    {notificationEvents
                      .filter((event) => event.category === category.key)
                      .map((event) => {
                        // The values in force for this event, whether they come from a row or from
                        // the defaults.
                        const chosen = preferenceFor(event, stored)
                        // Muting only hides the channel choices and does not overwrite them. With
                        // email_enabled true and is_muted true, the email switch shows off and is
                        // disabled; unmuting writes is_muted false, and email shows on again. The
                        // frequency select needs more than the switches do: it is disabled when
                        // the event is muted and also when email is off.
                        return (
                          <div
                            key={event.key}
                            className="flex flex-wrap items-center gap-x-5 gap-y-2 px-4 py-3"
                          >
                            <div className="min-w-52 flex-1">
                              <p className="font-medium">
                                {event.icon} {event.label}
                              </p>
                              <p className="text-muted-foreground text-xs">{event.description}</p>
                            </div>
                            {noticeChannels.map(({ key, label }) => (
                              <Switch
                                key={key}
                                label={label}
                                disabled={chosen.is_muted}
                                aria-label={`${event.label}: ${label}`}
                                checked={chosen[key] && !chosen.is_muted}
                                onCheckedChange={(on) => set([event.key], { [key]: on })}
                              />
                            ))}
                            <Select
                              aria-label={`${event.label}: how often by email`}
                              size="sm"
                              className="w-32"
                              disabled={chosen.is_muted || !chosen.email_enabled}
                              value={chosen.digest_frequency}
                              options={digestFrequencies}
                              onValueChange={(digest_frequency) =>
                                set([event.key], { digest_frequency })
                              }
                            />
                            <Switch
                              label="Mute"
                              aria-label={`Mute ${event.label}`}
                              checked={chosen.is_muted}
                              onCheckedChange={(is_muted) => set([event.key], { is_muted })}
                            />
                          </div>
                        )
                      })}
                  </Card>
                </Section>
              ))}
            </>
          )
        }}
      </QueryView>
    </Page>
  )
}
