/*
 * Edits the workspace's time zone together with the cost and currency of a mail. The two live in
 * different tables: the zone belongs to the workspace, the costs to the newsletter settings.
 * `FigureSettings` loads both before it shows `FigureForm`, which keeps them as one set of edits
 * and splits them again on saving.
 */
import { useQuery } from '@tanstack/react-query'
import { usualTermsOf } from '#apps/fiscora/public.ts'
import { refreshTables } from '#core/data/queries.ts'
import { useEdits } from '#core/frame/useEdits.ts'
import { Button } from '#core/ui/Button.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { TimezonePicker } from '#core/ui/TimezonePicker.tsx'
import { changeNotation } from '#core/workspaces/notation.ts'
import { useWorkspace } from '#core/workspaces/WorkspaceProvider.tsx'
import { reaches } from '#core/workspaces/workspaces.ts'
import { numberText, typedNumber } from '#lib/number.ts'
import { useMarketing } from '../parts/useMarketing.ts'
import { type MarketingSettings, saveSettings, settingsOf } from './settings.ts'
import { zoneOf } from './zone.ts'

/** How figures are counted: in whose days, and what a mail costs. */
export default function FigureSettings() {
  const { workspaceId } = useMarketing()
  const settings = useQuery(settingsOf(workspaceId))
  const zone = useQuery(zoneOf(workspaceId))
  // The views are nested so that the form first appears when both answers are there. Its edits
  // thus start from the stored zone and costs, and not from placeholders.
  return (
    <QueryView query={settings} failure="The settings could not be loaded.">
      {(stored) => (
        <QueryView query={zone} failure="The time zone could not be loaded.">
          {(timezone) => <FigureForm stored={stored} timezone={timezone} />}
        </QueryView>
      )}
    </QueryView>
  )
}

function FigureForm({
  stored,
  timezone,
}: {
  stored: Partial<MarketingSettings>
  timezone: string
}) {
  const { workspaceId = '', canEdit } = useMarketing()
  const { currentWorkspace } = useWorkspace()
  const { data: terms } = useQuery(usualTermsOf(workspaceId))
  const isAdmin = reaches(currentWorkspace?.role, 'admin')
  // Only a missing cost lets the currency of the books win. With no cost, books in CHF and a
  // stored EUR, the form proposes CHF; with a stored cost of 0, which is not null, it stays EUR.
  // USD is left for when neither is known.
  const { values, changed, edit, settle } = useEdits('heraldo figures', {
    timezone,
    cost_per_mail: numberText(stored.cost_per_mail),
    // While nothing was said of the cost, in the currency of the books.
    currency: (stored.cost_per_mail == null && terms?.currency) || stored.currency || 'USD',
  })
  const save = async () => {
    // The zone is taken out because it is no part of the settings row written below.
    const { timezone: zone, ...costs } = values
    // Only admins get the picker, so for others the zone can't be among the changes and the
    // workspace isn't touched.
    if (changed.includes('timezone')) {
      await changeNotation(workspaceId, { timezone: zone })
      // Counts by day depend on where a day begins. The refresh isn't awaited, so saving the costs
      // doesn't wait for it.
      void refreshTables(['heraldo_counts'])
    }
    await saveSettings({
      workspace_id: workspaceId,
      currency: costs.currency,
      cost_per_mail: typedNumber(costs.cost_per_mail),
    })
    // Names both tables, since either may have been written, and comes after both writes: if one
    // of them throws, the edits aren't settled.
    await settle('heraldo_settings', 'workspaces')
  }
  return (
    <Form onSubmit={save} className="max-w-xl">
      <Field
        label="Days and months"
        help="In this zone a day begins for everyone who looks at shared figures. Hours are shown by each one’s own clock."
      >
        {isAdmin ? (
          <TimezonePicker value={values.timezone} onChange={(zone) => edit({ timezone: zone })} />
        ) : (
          <p>{values.timezone}</p>
        )}
      </Field>
      <div className="grid grid-cols-1 gap-4 sm:grid-cols-2">
        <Field
          label="What one mail costs"
          help="For mails from now on: what was sent keeps its cost. Without one, no return is worked out."
        >
          <NumericInput
            step="0.0001"
            value={values.cost_per_mail}
            disabled={!canEdit}
            onChange={(cost_per_mail) => edit({ cost_per_mail })}
          />
        </Field>
        <Field label="Currency">
          <CurrencyPicker value={values.currency} onChange={(currency) => edit({ currency })} />
        </Field>
      </div>
      {canEdit && (
        <Button type="submit" className="w-fit" disabled={changed.length === 0}>
          Save
        </Button>
      )}
    </Form>
  )
}
