/*
 * Holds a whole event type as one form object, spread over four tabs, and writes it in a single
 * step on submit. `formOf` turns the record into form values, the inputs merge their changes into
 * them through `change`, and `save` checks them with `mistakesIn` before `valuesOf` turns them
 * back into record values. Hosts and questions stand outside this path: their panels are keyed by
 * the id of a stored event type, so a new one shows a hint there instead.
 */
import { useState } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { cn } from '#core/ui/cn.ts'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { Select } from '#core/ui/Select.tsx'
import { TabPanel, Tabs } from '#core/ui/Tabs.tsx'
import { placeNames } from '#lib/booking/places.ts'
import { useDaymark } from '../parts/useDaymark.ts'
import { eventTypes, type MeetingType, teams } from '../records/eventTypes.ts'
import { calendars } from '../records/ownHours.ts'
import { connections } from '../records/preferences.ts'
import { AllowedZones } from './AllowedZones.tsx'
import {
  changeOf,
  durationOptions,
  eventColors,
  formOf,
  linkProviders,
  locationField,
  locationTypes,
  mistakesIn,
  type NumberField,
  schedulingModes,
  type TypedEventType,
  toggleDuration,
  valuesOf,
} from './choices.ts'
import { Hosts } from './Hosts.tsx'
import { Questions } from './Questions.tsx'

interface EventTypeEditorProps {
  /**
   * Left out when creating. Its presence also decides whether the slug can be typed and whether
   * `save` updates or adds.
   */
  type?: MeetingType
  workspaceId: string
  onClose: () => void
}

/** Makes an event type, or changes one. Hosts and questions belong to one that is there, and save themselves. */
export function EventTypeEditor({ type, workspaceId, onClose }: EventTypeEditorProps) {
  const { userId } = useDaymark()
  // The initializer runs once, on mount. Later changes to `type` don't reach the form, so a reload
  // of the list behind the dialog can't overwrite what is being typed.
  const [form, setForm] = useState<TypedEventType>(() => formOf(type))
  const [tab, setTab] = useState('basic')
  // Merges into the latest state instead of the one this render saw, so two changes made in quick
  // succession both survive. The merge is shallow: a list such as `available_durations` has to be
  // passed whole.
  const change = (values: Partial<TypedEventType>) =>
    setForm((before) => ({ ...before, ...values }))
  // Builds the shared props of a number input for one field, to be spread into `NumericInput`. The
  // form holds a number or null while the input works with text: 30 is shown as “30”, and null as
  // an empty field.
  const number = (name: NumberField) => ({
    value: String(form[name] ?? ''),
    step: '1',
    // An emptied field becomes null and not 0, because `Number('')` would give 0. The difference
    // counts: for `max_days_ahead`, 0 is a real choice that means no end.
    onChange: (text: string) => change({ [name]: text === '' ? null : Number(text) }),
  })
  // These are the calendars of the signed-in user, not of whoever created the event type. That is
  // why the calendar select is disabled unless the type is the user's own.
  const { rows: ownCalendars } = calendars.useList(userId)
  const { rows: allTeams } = teams.useList(workspaceId)
  // Label, help and placeholder of the second location input depend on the chosen place. When the
  // place has it switched off, the input shows nothing, but `location_details` stays in the form
  // and reappears on switching back.
  const place = locationField(form.location_type)
  // A new event type counts as the user's own, since it has no creator yet.
  const isOwn = !type || type.created_by === userId
  // Undefined for places without a linked provider. The warning about a missing connection is then
  // left out.
  const provider = linkProviders[form.location_type]
  // Undefined until the connections have loaded. The warning waits for them, so it doesn't flash
  // up for somebody who is connected.
  const { data: accounts } = connections.useList(userId).query
  // An account at the right provider isn't enough: it must also have `has_video`. The warning
  // appears only for the user's own types, as these are the connections of the signed-in user.
  const isConnected = accounts?.some((each) => each.provider === provider && each.has_video)

  // Checks first, then converts and stores. If there are mistakes they are returned to the dialog
  // and nothing is written.
  const save = async () => {
    const mistakes = mistakesIn(form)
    // `first` is undefined when there are no mistakes. Otherwise it is the first key in the
    // object, and it alone picks the tab: with mistakes in both `title` and `min_notice_hours`,
    // listed in that order, the basics open. If only `min_notice_hours` is wrong, the limits open.
    const [first] = Object.keys(mistakes)
    if (first) {
      // Or it would stand where nobody looks.
      setTab(['title', 'duration_minutes'].includes(first) ? 'basic' : 'limits')
      return mistakes
    }
    // Runs only on a form without mistakes. It also gets the stored type, which is undefined when
    // creating.
    const values = valuesOf(form, type)
    // An update is addressed by id and sends what `changeOf` makes of the values, without a
    // workspace. Only a new event type is given its `workspace_id`.
    if (type) await eventTypes.update({ id: type.id, ...changeOf(values) })
    else await eventTypes.add({ ...values, workspace_id: workspaceId })
  }

  // The form state lives above the tabs, so switching between them loses nothing. The slug input
  // lowercases its text and replaces each run of other characters with one hyphen: pasting “Sales
  // & Support” gives “sales-support”. The selects for calendar and team use an empty value for
  // “none”, which is turned into null before it enters the form. Unticking group booking hides its
  // fields but leaves their numbers in the form, so ticking it again brings them back.
  return (
    <FormDialog
      title={type ? 'Edit event type' : 'New event type'}
      submitLabel={type ? 'Save' : 'Create'}
      size="lg"
      onClose={onClose}
      onSubmit={save}
      className="block"
    >
      <Tabs
        label="Event type"
        value={tab}
        onValueChange={setTab}
        tabs={[
          { value: 'basic', label: 'Basics' },
          { value: 'limits', label: 'Times and limits' },
          { value: 'hosts', label: 'Hosts' },
          { value: 'questions', label: 'Questions' },
        ]}
      >
        <TabPanel value="basic" className="flex flex-col gap-4 pt-4">
          <Field label="Title" name="title">
            <Input
              dir="auto"
              maxLength={200}
              placeholder="Introduction"
              value={form.title}
              onValueChange={(title) => change({ title })}
            />
          </Field>
          {!type && (
            <Field
              label="Short name in the link"
              name="slug"
              optional
              help="Made from the title if you leave it empty. It stays when the title changes."
            >
              <Input
                maxLength={60}
                placeholder="introduction"
                value={form.slug}
                onValueChange={(text) =>
                  change({ slug: text.toLowerCase().replace(/[^a-z0-9-]+/g, '-') })
                }
              />
            </Field>
          )}
          <Field label="Description" optional>
            <Textarea
              dir="auto"
              maxLength={5000}
              value={form.description}
              onChange={({ target }) => change({ description: target.value })}
            />
          </Field>
          <div className="grid grid-cols-2 gap-4">
            <Field label="Duration" name="duration_minutes">
              <NumericInput {...number('duration_minutes')} suffix="min" />
            </Field>
            <Field label="Color">
              <ColorPalette
                label="Color"
                presets={eventColors}
                value={form.color}
                onChange={(color) => change({ color })}
              />
            </Field>
          </div>
          <Field
            label="Offer multiple durations (optional)"
            help="Let bookers choose a length. The Duration above is the default; selected options appear as choices on the booking page."
          >
            <div className="flex flex-wrap gap-1.5">
              {durationOptions.map(({ value, label }) => {
                // `available_durations` can be null, which counts as nothing selected. A pill is
                // highlighted only if its length is in that list. The length equal to the default
                // duration is merely greyed while unselected, so being the default doesn't by
                // itself make it a selected option.
                const isOn = form.available_durations?.includes(value) ?? false
                return (
                  <button
                    key={value}
                    type="button"
                    aria-pressed={isOn}
                    onClick={() =>
                      change({
                        available_durations: toggleDuration(form.available_durations, value),
                      })
                    }
                    className={cn(
                      'h-7 rounded-full border px-3 text-xs',
                      isOn ? 'border-primary bg-primary-tint text-primary' : 'hover:bg-accent',
                      !isOn && value === form.duration_minutes && 'text-muted-foreground',
                    )}
                  >
                    {label}
                  </button>
                )
              })}
            </div>
          </Field>
          <div className="grid grid-cols-2 gap-4">
            <Field label="Where">
              <Select
                value={form.location_type}
                onValueChange={(location_type) => change({ location_type })}
                options={locationTypes}
              />
            </Field>
            <Field label={place.label} help={place.help}>
              <Input
                disabled={place.isOff}
                maxLength={1000}
                placeholder={place.placeholder}
                value={place.isOff ? '' : form.location_details}
                onValueChange={(location_details) => change({ location_details })}
              />
            </Field>
          </div>
          {isOwn && provider && accounts && !isConnected && (
            <Notice tone="warning">
              {placeNames[form.location_type]} isn’t connected yet, so bookings get no link. Connect
              it under Integrations.
            </Notice>
          )}
          <Checkbox
            label="Ask me first"
            description="A booking waits for your answer, and its time is kept until then."
            checked={form.requires_confirmation}
            onCheckedChange={(requires_confirmation) => change({ requires_confirmation })}
          />
        </TabPanel>
        <TabPanel value="limits" className="flex flex-col gap-4 pt-4">
          <div className="grid grid-cols-2 gap-4">
            <Field label="Keep free before" name="buffer_before_minutes">
              <NumericInput {...number('buffer_before_minutes')} suffix="min" />
            </Field>
            <Field label="Keep free after" name="buffer_after_minutes">
              <NumericInput {...number('buffer_after_minutes')} suffix="min" />
            </Field>
            <Field label="Shortest notice" name="min_notice_hours">
              <NumericInput {...number('min_notice_hours')} suffix="h" />
            </Field>
            <Field label="Bookable for" name="max_days_ahead" help="0 is without an end.">
              <NumericInput {...number('max_days_ahead')} suffix="days ahead" />
            </Field>
          </div>
          <Field
            label="Hours of the calendar"
            help="Without one, your general hours hold."
            disabled={!isOwn}
          >
            <Select
              disabled={!isOwn}
              value={form.calendar_id ?? ''}
              onValueChange={(id) => change({ calendar_id: id || null })}
              options={[
                { value: '', label: 'General hours' },
                ...ownCalendars.map(({ id, name }) => ({ value: id, label: name })),
              ]}
            />
          </Field>
          <AllowedZones
            value={form.allowed_timezones}
            onChange={(allowed_timezones) => change({ allowed_timezones })}
          />
          <Checkbox
            label="Several people can book the same time"
            checked={form.is_group_booking}
            onCheckedChange={(is_group_booking) => change({ is_group_booking })}
          />
          {form.is_group_booking && (
            <div className="grid grid-cols-2 gap-4">
              <Field label="Bookings for each time" name="spots_per_slot">
                <NumericInput {...number('spots_per_slot')} />
              </Field>
              <Field label="People in one booking" name="max_attendees">
                <NumericInput {...number('max_attendees')} />
              </Field>
              <Checkbox
                className="col-span-2"
                label="Show how many places are left"
                checked={form.show_remaining_spots}
                onCheckedChange={(show_remaining_spots) => change({ show_remaining_spots })}
              />
            </div>
          )}
        </TabPanel>
        <TabPanel value="hosts" className="flex flex-col gap-4 pt-4">
          <Field label="Who meets the guests">
            <Select
              value={form.scheduling_mode}
              onValueChange={(scheduling_mode) => change({ scheduling_mode })}
              options={schedulingModes}
            />
          </Field>
          {form.scheduling_mode !== 'individual' && (
            <>
              <Field label="Team">
                <Select
                  value={form.team_id ?? ''}
                  onValueChange={(id) => change({ team_id: id || null })}
                  options={[
                    { value: '', label: 'No team' },
                    ...allTeams.map(({ id, name }) => ({ value: id, label: name })),
                  ]}
                />
              </Field>
              {type ? (
                <Hosts meetingTypeId={type.id} />
              ) : (
                <p className="text-muted-foreground">
                  Create the event type first, then add single colleagues here.
                </p>
              )}
            </>
          )}
        </TabPanel>
        <TabPanel value="questions" className="pt-4">
          {type ? (
            <Questions meetingTypeId={type.id} />
          ) : (
            <p className="text-muted-foreground">
              Guests are asked for their name and address. Create the event type first, then add
              questions of your own here.
            </p>
          )}
        </TabPanel>
      </Tabs>
    </FormDialog>
  )
}
