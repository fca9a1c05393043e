/*
 * Draws the settings of each kind of workflow. The editors keep no state: they read the
 * configuration they are given, put up with missing or odd values by falling back to defaults, and
 * report every change as a complete new configuration. Small shared fields each handle one key of
 * it, named by their `name`. The table at the end maps a workflow type to its editor, which is how
 * the dialog finds it.
 */
import type { ReactNode } from 'react'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { CheckboxList } from '#core/ui/CheckboxList.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import { readFilled, readList, readText } from '#lib/read.ts'
import { type WorkflowConfig, webhookEvents } from './workflowTypes.ts'

/**
 * The dialog replaces its configuration with what `onChange` gets, so every editor spreads the old
 * one first. Without that, changing one field would drop the others.
 */
interface EditorProps {
  config: WorkflowConfig
  /** Given the whole new configuration. */
  onChange: (config: WorkflowConfig) => void
}

const Note = ({ children }: { children: ReactNode }) => (
  <p className="text-muted-foreground text-xs">{children}</p>
)

/**
 * One key that holds a number of minutes. The control works with strings, so the number is
 * converted on the way in and back again on the way out.
 */
function Minutes({ config, onChange, name, label }: EditorProps & { name: string; label: string }) {
  const options = [0, 5, 10, 15, 30, 45, 60].map((minutes) => ({
    value: String(minutes),
    label: minutes === 0 ? 'None' : `${minutes} min`,
  }))
  // A missing key counts as 0 and shows "None". A stored number that isn't among the options, such
  // as 20, matches none of them and is kept until another is chosen.
  return (
    <Field label={label}>
      <SegmentedControl
        label={label}
        options={options}
        value={String(config[name] ?? 0)}
        onValueChange={(minutes) => onChange({ ...config, [name]: Number(minutes) })}
      />
    </Field>
  )
}

/**
 * Both fields share one configuration, and each changes only its own key.
 */
const BufferTimeEditor = (props: EditorProps) => (
  <>
    <Minutes {...props} name="before_minutes" label="Buffer before meeting" />
    <Minutes {...props} name="after_minutes" label="Buffer after meeting" />
    <Note>
      Buffer time will block slots on your calendar before and after each booking, preventing
      back-to-back meetings.
    </Note>
  </>
)

/**
 * One key that holds a whole number, or null for no limit.
 */
function Limit({ config, onChange, name, label }: EditorProps & { name: string; label: string }) {
  // An empty field is stored as null, while a typed 0 stays 0 and is shown as such, since only
  // null and undefined leave the field blank. Other numbers are cut to whole ones and kept from
  // going below zero: 2.7 becomes 2 and -3 becomes 0.
  return (
    <Field label={label}>
      <NumericInput
        step="1"
        placeholder="No limit"
        value={config[name] == null ? '' : String(config[name])}
        onChange={(text) =>
          onChange({
            ...config,
            [name]: text === '' ? null : Math.max(0, Math.trunc(Number(text))),
          })
        }
      />
    </Field>
  )
}

const BookingLimitEditor = (props: EditorProps) => (
  <>
    <Limit {...props} name="max_per_day" label="Maximum bookings per day" />
    <Limit {...props} name="max_per_week" label="Maximum bookings per week" />
    <Note>
      When the limit is reached, guests won't see additional available slots for that day/week.
      Leave blank for no limit.
    </Note>
  </>
)

/**
 * One key that holds an address. It is only trimmed here; whether it is a whole address is checked
 * when the dialog is saved.
 */
function Address({
  config,
  onChange,
  name,
  label,
  placeholder,
}: EditorProps & { name: string; label: string; placeholder: string }) {
  // `name` is both the key in the configuration and the name of the field, so a mistake that the
  // dialog's `save` returns under "url" or "redirect_url" belongs to this input.
  return (
    <Field label={label} name={name}>
      <Input
        type="url"
        maxLength={2000}
        placeholder={placeholder}
        value={readText(config[name], '')}
        onValueChange={(url) => onChange({ ...config, [name]: url.trim() })}
      />
    </Field>
  )
}

/**
 * `has_secret` is only read here, to tell that a secret exists without showing it; what is typed
 * goes into `secret`.
 */
function WebhookEditor({ config, onChange }: EditorProps) {
  // The events are read as a list and turned into strings, which is what the checkboxes compare.
  // Guest details count as included unless the key is exactly false, so a configuration without it
  // shows the box ticked.
  return (
    <>
      <Address
        config={config}
        onChange={onChange}
        name="url"
        label="Webhook URL"
        placeholder="https://example.com/bookings"
      />
      <Field label="Trigger on events">
        <div className="flex flex-col gap-2">
          <CheckboxList
            options={webhookEvents}
            value={readList(config.events).map(String)}
            onValueChange={(events) => onChange({ ...config, events })}
          />
        </div>
      </Field>
      <Field
        label="Signing secret (optional)"
        help={
          <>
            Used to verify webhook signatures. We'll include an <code>X-Webhook-Signature</code>{' '}
            header.{config.has_secret === true && ' One is set; type another to replace it.'}
          </>
        }
      >
        <Input
          type="password"
          autoComplete="new-password"
          maxLength={500}
          placeholder={config.has_secret === true ? '••••••••' : 'whsec_…'}
          value={readFilled(config.secret) ?? ''}
          onValueChange={(secret) => onChange({ ...config, secret })}
        />
      </Field>
      <Checkbox
        label="Include guest details (name, email)"
        checked={config.include_guest_details !== false}
        onCheckedChange={(isOn) => onChange({ ...config, include_guest_details: isOn })}
      />
    </>
  )
}

function AutoRedirectEditor({ config, onChange }: EditorProps) {
  const delays = [0, 3, 5, 10].map((seconds) => ({
    value: String(seconds),
    label: seconds === 0 ? 'Instant' : `${seconds}s`,
  }))
  // Without a stored delay, 3 seconds are shown. `??` matters here: a stored 0 means "Instant" and
  // must not turn into 3.
  return (
    <>
      <Address
        config={config}
        onChange={onChange}
        name="url"
        label="Redirect URL"
        placeholder="https://example.com/thank-you"
      />
      <Field label="Delay before redirect">
        <SegmentedControl
          label="Delay before redirect"
          options={delays}
          value={String(config.delay_seconds ?? 3)}
          onValueChange={(seconds) => onChange({ ...config, delay_seconds: Number(seconds) })}
        />
      </Field>
    </>
  )
}

/**
 * Keeps its address under "redirect_url" and not under "url"; the dialog's check makes the same
 * distinction by type. A missing `open_in_new_tab` counts as on.
 */
const ConfirmationLinkEditor = ({ config, onChange }: EditorProps) => (
  <>
    <Address
      config={config}
      onChange={onChange}
      name="redirect_url"
      label="Link URL"
      placeholder="https://example.com/next-steps"
    />
    <Checkbox
      label="Open in new tab"
      checked={config.open_in_new_tab !== false}
      onCheckedChange={(isOn) => onChange({ ...config, open_in_new_tab: isOn })}
    />
  </>
)

/**
 * The keys are the stored workflow types, and looking up any other gives undefined, which the
 * dialog allows for. The editors are defined once at module level; a component created anew on
 * each render would be mounted again and lose the focus while typing.
 */
export const workflowEditors: Record<string, (props: EditorProps) => ReactNode> = {
  buffer_time: BufferTimeEditor,
  booking_limit: BookingLimitEditor,
  webhook: WebhookEditor,
  auto_redirect: AutoRedirectEditor,
  confirmation_redirect: ConfirmationLinkEditor,
}
