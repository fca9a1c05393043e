import { RotateCw } from 'lucide-react'
import { useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { SettingList } from '#core/frame/settings/SettingList.tsx'
import { Button } from '#core/ui/Button.tsx'
import { Checkbox } from '#core/ui/Checkbox.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Field } from '#core/ui/Field.tsx'
import { Form } from '#core/ui/Form.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Textarea } from '#core/ui/Input.tsx'
import { counted, writeFigure } from '#core/ui/notation.ts'
import { Progress } from '#core/ui/Progress.tsx'
import { Select } from '#core/ui/Select.tsx'
import { enrichmentProviderCatalogue, findProvider } from '#lib/databases/enrichmentProviders.ts'
import { cellOf, isEmptyCell } from '#lib/databases/model.ts'
import { plural } from '#lib/text.ts'
import { isFillable } from '../../io/planImport.ts'
import type { SheetDialogProps } from '../../workbook/sheetParts.ts'
import { useSheet } from '../../workbook/useSheet.ts'
import { readWritten, useEnrichmentJobs } from './enrichmentJobs.ts'

const most = 5000

/** Fills a column of the rows shown from what other columns say. */
export default function GridmereAIEnrichDialog({ onClose }: SheetDialogProps) {
  const { data, view, databaseId } = useSheet()
  const enrichment = useEnrichmentJobs(databaseId)
  const { isProcessing, progress } = enrichment
  const targets = data.properties.filter(isFillable)
  const title = data.properties.find(({ is_title }) => is_title) ?? data.properties[0]
  const [providerId, setProvider] = useState('ai_classify')
  const [inputs, setInputs] = useState<string[]>(title ? [title.id] : [])
  const [target, setTarget] = useState<string | null>(null)
  const [instructions, setInstructions] = useState('')
  const [onlyEmpty, setOnlyEmpty] = useState(true)
  const provider = findProvider(providerId)
  const rows = view.filteredRows.filter(
    (row) =>
      inputs.some((id) => !isEmptyCell(cellOf(row, id))) &&
      (!onlyEmpty || !target || isEmptyCell(cellOf(row, target))),
  )
  const chosen = rows.slice(0, most)
  const credits = Number((chosen.length * (provider?.creditsPerCall ?? 0)).toFixed(2))
  const failed = enrichment.jobs.filter(({ status }) => status === 'failed')

  const submit = async () => {
    if (!target) return { target: 'Choose the column to fill.' }
    const before = new Map(chosen.map((row) => [row.id, { [target]: cellOf(row, target) ?? null }]))
    const { runId } = await enrichment.processEnrichment({
      rowIds: [...before.keys()],
      propertyId: target,
      provider: providerId,
      inputs,
      instructions,
    })
    const written = await readWritten(runId)
    const stood = new Map([...before].filter(([id]) => written.has(id)))
    data.noteWritten(written, stood, `Enrich ${counted(written.size, 'row')}`)
  }

  return (
    <Dialog
      open
      // Once it has begun, the choices have served.
      isLive={progress !== undefined}
      onOpenChange={onClose}
      title="Enrich rows"
      description="Fills a column from what the others say, row by row."
    >
      <Form onSubmit={submit}>
        <DialogBody>
          {provider?.type === 'ai' && <AiNotice />}
          <Field label="What to do" help={provider?.description}>
            <Select
              value={providerId}
              onValueChange={setProvider}
              disabled={isProcessing}
              options={enrichmentProviderCatalogue.map(({ id, name, creditsPerCall }) => ({
                value: id,
                label: name,
                detail: creditsPerCall ? `${creditsPerCall} a row` : 'free',
              }))}
            />
          </Field>
          <div>
            <p className="mb-1.5 font-medium">Work from</p>
            {/* biome-ignore lint/a11y/useSemanticElements: a fieldset would need a legend of its own. */}
            <div role="group" aria-label="Work from" className="flex flex-wrap gap-x-4 gap-y-2">
              {data.properties.map(({ id, name }) => (
                <Checkbox
                  key={id}
                  label={name}
                  disabled={isProcessing || id === target}
                  checked={inputs.includes(id)}
                  onCheckedChange={(on) =>
                    setInputs(on ? [...inputs, id] : inputs.filter((each) => each !== id))
                  }
                />
              ))}
            </div>
          </div>
          <Field label="Fill the column" name="target">
            <Select
              value={target}
              onValueChange={(id) => {
                setTarget(id)
                setInputs(inputs.filter((each) => each !== id))
              }}
              disabled={isProcessing}
              placeholder="Choose a column"
              options={targets.map(({ id, name }) => ({ value: id, label: name }))}
            />
          </Field>
          {provider?.type === 'ai' && (
            <Field label="Instructions" optional>
              <Textarea
                placeholder="Which industry is this company in?"
                value={instructions}
                maxLength={2000}
                disabled={isProcessing}
                onChange={({ target: field }) => setInstructions(field.value)}
              />
            </Field>
          )}
          <Checkbox
            label="Only where the column is empty"
            checked={onlyEmpty}
            disabled={isProcessing}
            onCheckedChange={setOnlyEmpty}
          />
          {progress && (
            <Progress
              label={`${progress.completed} done${progress.failed ? `, ${progress.failed} failed` : ''} · ${plural(progress.credits, 'credit')}${progress.cost ? ` · $${progress.cost.toFixed(4)}` : ''}`}
              value={progress.total - progress.waiting}
              max={progress.total || 1}
              valueText={`${progress.total - progress.waiting} of ${progress.total}`}
            />
          )}
          {!isProcessing && (chosen.length > 0 || !progress) && (
            <p className="text-muted-foreground">
              {counted(chosen.length, 'row')},{' '}
              {credits ? `up to ${plural(credits, 'credit')}` : 'free'}
              {rows.length > most && `. The first ${writeFigure(most)} of the rows shown.`}
            </p>
          )}
          {failed.length > 0 && !isProcessing && (
            <SettingList title="Latest failures">
              {failed.slice(0, 20).map(({ id, input_value, error_message }) => (
                <div key={id} className="flex items-center gap-3">
                  <div className="min-w-0 flex-1">
                    <p className="truncate">{input_value ?? 'Empty row'}</p>
                    <p className="text-muted-foreground text-xs">{error_message}</p>
                  </div>
                  <IconButton
                    icon={RotateCw}
                    label="Try again"
                    onClick={() => enrichment.retryJob(id).catch(() => {})}
                  />
                </div>
              ))}
            </SettingList>
          )}
        </DialogBody>
        <DialogFooter>
          {isProcessing && progress && (
            <Button
              variant="outline"
              className="mr-auto"
              onClick={() => enrichment.stop(progress.runId)}
            >
              Stop
            </Button>
          )}
          <DialogClose>{isProcessing ? 'Go on in the background' : 'Close'}</DialogClose>
          <Button type="submit" disabled={!chosen.length || !inputs.length}>
            Enrich {counted(chosen.length, 'row')}
          </Button>
        </DialogFooter>
      </Form>
    </Dialog>
  )
}
