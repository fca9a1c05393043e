import type { ReactNode } from 'react'
import { Badge } from '#core/ui/Badge.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Form, hasErrors } from '#core/ui/Form.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import type { Setting } from './useSetting.ts'

interface SettingFormProps<T extends object> {
  label: string
  setting: Setting<T>
  children: (values: T, edit: (change: Partial<T>) => void) => ReactNode
}

/** A group of settings that is saved as one. What nobody has saved yet is a proposal, and says so. */
export function SettingForm<T extends object>({ label, setting, children }: SettingFormProps<T>) {
  const { query, values, changed, isSaved, check, edit, discard, save } = setting
  return (
    <QueryView query={query} isEmpty={() => false} failure="The settings could not be loaded.">
      {() => (
        <Form
          aria-label={label}
          onSubmit={async () => {
            const mistakes = check(values)
            if (hasErrors(mistakes)) return mistakes
            await save(withoutBlanks(values))
          }}
          className="max-w-3xl gap-0"
        >
          {!isSaved && (
            // A list with a title brings its own distance.
            <Notice className="not-has-[+section>h3]:mb-3">
              This is a proposal. Nothing of it is in force until somebody saves it.
            </Notice>
          )}
          {children(values, edit)}
          <div className="sticky -bottom-6 -mx-1 mt-3 flex gap-2 bg-background px-1 py-3">
            <Button type="submit" disabled={isSaved && changed.length === 0}>
              Save
            </Button>
            {changed.length > 0 && (
              <Button variant="ghost" onClick={discard}>
                Discard changes
              </Button>
            )}
          </div>
        </Form>
      )}
    </QueryView>
  )
}

/** Lists of texts are typed a line each, and an empty line means nothing. */
const withoutBlanks = <T extends object>(values: T): T =>
  Object.fromEntries(
    Object.entries(values).map(([key, value]) => [
      key,
      Array.isArray(value)
        ? value.filter((entry) => typeof entry !== 'string' || entry.trim() !== '')
        : value,
    ]),
  ) as T

/** Beside a setting that is kept and that nothing obeys yet. */
export const NotInForce = () => <Badge tone="outline">Not in force</Badge>
