/*
 * Lists the lead sources of a workspace and lets them be switched on or off, edited, added and
 * removed. The rows come from a query on the shared sources records, and QueryView is given the
 * texts for failure and emptiness. The switch writes at once, while other changes gather in a
 * dialog and are written on submit. The number of rows loaded is handed to that dialog, which
 * derives the colour and position of a new source from it.
 */
import { Megaphone, Plus } from 'lucide-react'
import { useState } from 'react'
import type { Row } from '#core/data/client.ts'
import { Button } from '#core/ui/Button.tsx'
import { ColorPalette } from '#core/ui/ColorPalette.tsx'
import { CurrencyPicker } from '#core/ui/CurrencyPicker.tsx'
import { Field } from '#core/ui/Field.tsx'
import { FormDialog } from '#core/ui/FormDialog.tsx'
import { Input } from '#core/ui/Input.tsx'
import { NumericInput } from '#core/ui/NumericInput.tsx'
import { QueryView } from '#core/ui/QueryView.tsx'
import { Switch } from '#core/ui/Switch.tsx'
import { useMoney } from '../parts/money.ts'
import { useCrm } from '../records/crm.ts'
import { sources } from '../records/pipelines.ts'
import { EntryRow } from './EntryRow.tsx'
import { SettingsEmptyState, SettingsSection } from './SettingsSection.tsx'
import { stageColors } from './StageColorPicker.tsx'

type Source = Row<'dealwright_sources'>

export default function SourcesTab() {
  const { workspaceId } = useCrm()
  const money = useMoney()
  // The rows are read from this query and not copied into state; the dialog below takes its
  // position from the same data.
  const { query } = sources.useList(workspaceId)
  // 'new' opens an empty dialog, a row opens its own, and undefined shows none.
  const [edited, setEdited] = useState<Source | 'new'>()
  return (
    <SettingsSection
      title="Lead Sources"
      description="Chosen on each deal. With their monthly cost, the analytics tell which of them pays."
      action={
        <Button variant="outline" size="sm" onClick={() => setEdited('new')}>
          <Plus aria-hidden />
          Add source
        </Button>
      }
    >
      <QueryView
        query={query}
        failure="The sources could not be loaded."
        empty={
          <SettingsEmptyState
            icon={Megaphone}
            title="No lead sources yet"
            description="Name where your deals come from: the website, a fair, a referral"
          />
        }
      >
        {(rows) => (
          <ul className="divide-y">
            {rows.map((source) => (
              <EntryRow
                key={source.id}
                name={source.name}
                start={
                  <>
                    <Switch
                      aria-label={`${source.name} is offered`}
                      checked={source.is_active}
                      onCheckedChange={(is_active) =>
                        void sources.update({ id: source.id, is_active })
                      }
                    />
                    <span
                      aria-hidden
                      className="size-2.5 rounded-full"
                      style={{ background: source.color }}
                    />
                  </>
                }
                detail={
                  Number(source.monthly_cost) > 0
                    ? `${money(Number(source.monthly_cost), source.currency)} a month`
                    : 'Costs nothing'
                }
                onEdit={() => setEdited(source)}
                onDelete={() => sources.remove(source.id)}
                loss="Its deals stay, and belong to no source any more."
              />
            ))}
          </ul>
        )}
      </QueryView>
      {edited && (
        <SourceDialog
          source={edited === 'new' ? undefined : edited}
          position={query.data?.length ?? 0}
          onClose={() => setEdited(undefined)}
        />
      )}
    </SettingsSection>
  )
}

interface SourceDialogProps {
  source: Source | undefined
  /**
   * How many sources are loaded, and 0 while there is no data. It matters for a new source alone.
   */
  position: number
  onClose: () => void
}

/**
 * The fields take their first values from source on mounting and are independent of it afterwards.
 */
function SourceDialog({ source, position, onClose }: SourceDialogProps) {
  const { workspaceId = '', settings } = useCrm()
  const [name, setName] = useState(source?.name ?? '')
  // A new source gets a colour by its position: 0 gives index 7, 1 gives 12, and 2 gives 17 % 14 =
  // 3. Since 5 and the 14 colours share no factor, 14 positions in a row get 14 different colours;
  // changing the length of the list may break that.
  const [color, setColor] = useState(
    source?.color ?? stageColors[(position * 5 + 7) % stageColors.length]!,
  )
  // Kept as text so that a half-typed number isn't rewritten. A stored 0 shows as "0", and a new
  // source starts with an empty field.
  const [cost, setCost] = useState(String(source?.monthly_cost ?? ''))
  // A source keeps the currency it was saved with; the workspace's setting is only the start for a
  // new one.
  const [currency, setCurrency] = useState(source?.currency ?? settings.currency)
  return (
    <FormDialog
      size="sm"
      title={source ? 'Edit source' : 'New source'}
      submitLabel="Save"
      onClose={onClose}
      onSubmit={async () => {
        // Returned under the name of the Field it belongs to, and before anything is written.
        if (!name.trim()) return { name: 'What is it called?' }
        // An empty or unreadable cost is stored as 0, which the list shows as "Costs nothing". The
        // position is included for a new source only: spreading false adds no key, so an edit
        // doesn't send one and can't move the source.
        await sources.save(source, {
          workspace_id: workspaceId,
          name: name.trim(),
          color,
          currency,
          monthly_cost: Number(cost) || 0,
          ...(!source && { position }),
        })
      }}
    >
      <Field label="Name" name="name">
        <Input value={name} onValueChange={setName} />
      </Field>
      <Field
        label="Cost a month"
        optional
        help="Advertising, fees, stands. Nothing where it is free."
      >
        <NumericInput
          currency={currency}
          value={cost}
          onChange={setCost}
          suffix={<CurrencyPicker variant="adornment" value={currency} onChange={setCurrency} />}
        />
      </Field>
      <Field label="Colour">
        <ColorPalette label="Colour" value={color} onChange={setColor} presets={stageColors} />
      </Field>
    </FormDialog>
  )
}
