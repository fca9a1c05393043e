/*
 * Lets the reader change the logo, colours and texts of their booking page. `Branding` supplies
 * the stored values, and `BrandingForm` lays unsaved edits over them through `useEdits`; each
 * field changes a single key, and "Save" sends just the changed ones. A chosen logo is uploaded at
 * once, but its new address is an edit like the others and waits for "Save".
 */
import { ExternalLink, Upload } from 'lucide-react'
import { useRef } from 'react'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { useEdits } from '#core/frame/useEdits.ts'
import { Button } from '#core/ui/Button.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input, Textarea } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { bookingLink, useBookingName, useDaymark } from '../parts/useDaymark.ts'
import { type BookingBranding, useBookingBranding } from '../records/preferences.ts'
import { uploadLogo } from './uploadLogo.ts'

/** How the reader's booking page looks to guests. Their documents share the logo and the colours. */
export default function Branding() {
  // The form is a component of its own, so its hooks start only once `QueryView` calls the
  // function below.
  const { query, values, save } = useBookingBranding()
  return (
    <QueryView query={query} failure="Your branding could not be loaded.">
      {() => <BrandingForm stored={values} onSave={save} />}
    </QueryView>
  )
}

interface BrandingFormProps {
  stored: BookingBranding
  /**
   * Receives the edited keys alone, which is why the type is partial.
   */
  onSave: (change: Partial<BookingBranding>) => Promise<unknown>
}

function BrandingForm({ stored, onSave }: BrandingFormProps) {
  const { userId } = useDaymark()
  const name = useBookingName()
  // The browser's own file input stays hidden, and the visible button passes its click on to it
  // through this ref.
  const picker = useRef<HTMLInputElement>(null)
  // Fields read `values` and never `stored`, so an edit shows before it is saved. `changed` lists
  // the edited keys and also decides whether "Save" and "Discard changes" can be used.
  const { values, changed, edit: change, discard, settle } = useEdits('booking-branding', stored)
  const isChanged = changed.length > 0
  // Makes the row for one colour. The computed key turns a pick into a change of that key alone,
  // such as `{ accent_color: next }`.
  const color = (label: string, key: 'primary_color' | 'accent_color' | 'text_color') => (
    <Field layout="row" label={label}>
      <ColorButton label={label} value={values[key]} onChange={(next) => change({ [key]: next })} />
    </Field>
  )
  return (
    <div className="flex max-w-3xl flex-col gap-5">
      <SettingList>
        <Field layout="row" label="Logo" help="PNG, JPEG or SVG; it is drawn anew for the page">
          <div className="flex items-center gap-3">
            {values.logo_url && (
              <img src={values.logo_url} alt="Your logo" className="max-h-10 max-w-32" />
            )}
            <input
              ref={picker}
              type="file"
              accept="image/*"
              hidden
              onChange={async ({ target }) => {
                // Closing the file picker without a choice leaves `file` undefined, and then
                // nothing below changes the logo.
                const [file] = target.files ?? []
                // The browser reports no change when the same file is picked twice in a row, so
                // the input is emptied each time. The file has to be taken out first, because this
                // also empties the list.
                target.value = ''
                // `uploadLogo` shows its own message on failure and gives undefined, so the
                // present logo stays.
                const logo_url = file && (await uploadLogo(userId, file))
                if (logo_url) change({ logo_url })
              }}
            />
            <Button variant="outline" onClick={() => picker.current?.click()}>
              <Upload aria-hidden /> {values.logo_url ? 'Replace' : 'Upload'}
            </Button>
            {values.logo_url && (
              <Button variant="ghost" onClick={() => change({ logo_url: null })}>
                Remove
              </Button>
            )}
          </div>
        </Field>
        {color('Main color', 'primary_color')}
        {color('Accent color', 'accent_color')}
        {color('Text color', 'text_color')}
        <Field label="Welcome text" help="Stands above what can be booked">
          <Textarea
            dir="auto"
            maxLength={2000}
            value={values.custom_welcome_text}
            onChange={({ target }) => change({ custom_welcome_text: target.value })}
          />
        </Field>
        <Field
          label="Last line"
          help="Stands below the page and your letters, such as your address"
        >
          <Input
            dir="auto"
            maxLength={500}
            value={values.footer_text}
            onValueChange={(footer_text) => change({ footer_text })}
          />
        </Field>
        <Switch
          label="Hide “Powered by Daymark”"
          checked={values.hide_powered_by}
          onCheckedChange={(hide_powered_by) => change({ hide_powered_by })}
        />
      </SettingList>
      <div className="flex items-center gap-2">
        <Button
          disabled={!isChanged}
          onClick={async () => {
            // With only the last line edited, `changed` is `['footer_text']` and the object sent
            // holds that one key.
            await onSave(Object.fromEntries(changed.map((key) => [key, values[key]])))
            // Has to follow the save: if `onSave` rejects, this line is not reached and the edits
            // are not settled.
            await settle('booking_page_branding')
          }}
        >
          Save
        </Button>
        {isChanged && (
          <Button variant="ghost" onClick={discard}>
            Discard changes
          </Button>
        )}
        {name && (
          <Button
            variant="outline"
            className="ml-auto"
            onClick={() => window.open(bookingLink(name), '_blank', 'noopener')}
          >
            <ExternalLink aria-hidden /> Open your page
          </Button>
        )}
      </div>
    </div>
  )
}
