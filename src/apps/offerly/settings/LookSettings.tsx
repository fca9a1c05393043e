/*
 * Lets a workspace set what surrounds its pages: company name, colour and last line. Each control
 * reads and saves its own setting through `usePageSettings`, so there is no form to submit.
 * Without the right to change, the text fields are disabled and a picked colour isn't saved.
 */
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { ColorButton } from '#core/ui/ColorButton.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Input } from '#core/ui/Input.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { useDraft } from '#core/ui/useDraft.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { companyNameOf } from '#core/workspaces/workspaces.ts'
import { usePageSettings } from './usePageSettings.ts'

export default function LookSettings() {
  // `textOf` gives an empty string for a setting nobody has made, which is why the colour falls
  // back with `||`; `??` would let the empty string through.
  const { query, textOf, save, canChange } = usePageSettings()
  const { currentWorkspace } = useWorkspace()
  return (
    <QueryView query={query} failure="The settings could not be loaded.">
      {() => (
        <SettingList>
          <TextSetting
            name="page.company"
            label="Company name"
            help="Stands above each page"
            placeholder={companyNameOf(currentWorkspace)}
          />
          <Field layout="row" label="Colour" help="Of headings and links">
            <ColorButton
              label="Colour"
              value={textOf('page.accent') || '#0e7490'}
              onChange={(color) => canChange && save('page.accent', color)}
            />
          </Field>
          <TextSetting
            name="page.footer"
            label="Last line"
            help="Stands below each page, such as your address"
          />
        </SettingList>
      )}
    </QueryView>
  )
}

interface TextSettingProps {
  name: 'page.company' | 'page.footer'
  label: string
  help: string
  placeholder?: string
}

function TextSetting({ name, label, help, placeholder }: TextSettingProps) {
  const { textOf, save, canChange } = usePageSettings()
  // The draft starts from the stored text, and what gets saved is trimmed. A name emptied to
  // blanks is stored as an empty string, and the field shows its placeholder again.
  const draft = useDraft(textOf(name), (text) => save(name, text.trim()))
  return (
    <Field layout="row" label={label} help={help}>
      <Input
        className="w-60"
        maxLength={300}
        placeholder={placeholder}
        disabled={!canChange}
        {...draft}
      />
    </Field>
  )
}
