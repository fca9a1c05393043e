import { useEffect, useMemo, useRef, useState } from 'react'
import { useStoppableWork } from '#core/ai/useStoppableWork.ts'
import { messageOf } from '#core/data/errors.ts'
import { Button } from '#core/ui/Button.tsx'
import { Dialog, DialogBody, DialogClose, DialogFooter } from '#core/ui/Dialog.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { Progress } from '#core/ui/Progress.tsx'
import { toast } from '#core/ui/toast.tsx'
import { useBusy } from '#core/ui/useBusy.ts'
import { useRowSelection } from '#core/ui/useRowSelection.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../frame/EquityProvider.tsx'
import { useShareClasses } from '../../records/shareClasses.ts'
import { askAboutNewShares, useShareholders } from '../../records/shareholders.ts'
import { addImportFiles, type DocumentSource, isTabular } from './addImportFiles.ts'
import { commitWizardRows, newSharesOf } from './commitWizardRows.ts'
import { NewClassTerms } from './NewClassTerms.tsx'
import { findNewClasses, lacksPrice, proposedPrice, type RosterClass } from './newClasses.ts'
import {
  buildPreviewRowsFromMapping,
  findDuplicates,
  matchHolders,
  type RosterPreviewRow,
  validatePreviewRow,
} from './previewRows.ts'
import { RosterMapping } from './RosterMapping.tsx'
import { RosterPreview } from './RosterPreview.tsx'
import { RosterSources } from './RosterSources.tsx'
import { parsePastedTable, pastedSource, type RosterSource } from './rosterSource.ts'
import { paced } from './writeHolders.ts'

const mostPasted = 2000

const descriptions = {
  source: 'From files, papers or a pasted list.',
  mapping: 'Say which column holds what.',
  preview: 'Nothing is stored yet. Press a row to correct it.',
}

const defaultClassOf = (classes: readonly RosterClass[]) =>
  (
    classes.find((each) => each.class_type === 'common') ??
    classes.find((each) => each.class_type !== 'option_pool')
  )?.id ?? ''

interface RosterImportWizardProps {
  /** Files that were dropped elsewhere. */
  files?: File[]
  onClose: () => void
}

/** Brings stakeholders in from files, papers and pasted lists. */
export function RosterImportWizard({ files, onClose }: RosterImportWizardProps) {
  const { companyId, settings } = useEquity()
  const { shareholders, query } = useShareholders(companyId)
  const { shareClasses: allClasses } = useShareClasses(companyId)
  const [named, setNamed] = useState<RosterClass[]>([])
  const newClasses = useMemo(
    () => named.filter(({ id }) => allClasses.every((each) => each.id !== id)),
    [named, allClasses],
  )
  const shareClasses = useMemo(
    () => [...allClasses.filter((each) => !each.archived_at), ...newClasses],
    [allClasses, newClasses],
  )
  const defaultClassId = defaultClassOf(shareClasses)

  const [step, setStep] = useState<'source' | 'mapping' | 'preview'>('source')
  const [sources, setSources] = useState<(RosterSource | DocumentSource)[]>([])
  const [pasted, setPasted] = useState('')
  const [rows, setRows] = useState<readonly RosterPreviewRow[]>([])
  const [failures, setFailures] = useState<ReadonlyMap<string, string>>(new Map())
  const [done, setDone] = useState<number>()
  const [reading, read] = useBusy()
  const [committing, commit] = useBusy()
  const stopped = useRef(false)
  const selection = useRowSelection()
  const { beginWork } = useStoppableWork()

  const showRows = (
    added: readonly RosterPreviewRow[],
    before: readonly RosterPreviewRow[] = [],
  ) => {
    const all = [...before, ...matchHolders(added, shareholders)]
    setRows(all)
    selection.select(all.filter(({ selected }) => selected).map(({ id }) => id))
    setFailures(new Map())
    setStep('preview')
  }

  const addFiles = (chosen: readonly File[]) =>
    read(async () => {
      const signal = beginWork()
      const { sources: added, problems } = await addImportFiles(
        chosen,
        companyId,
        defaultClassId,
        signal,
      )
      if (signal.aborted) return
      if (problems.length > 0) toast.error(problems.join(' · '))
      setSources((before) => [...before, ...added])
      const drafts = added.flatMap((source) => (isTabular(source) ? [] : source.drafts))
      if (added.some(isTabular)) setStep('mapping')
      else if (added.length > 0) {
        showRows(drafts, rows)
        toast.success(`Extracted ${plural(drafts.length, 'shareholder')}`)
      }
    })
  // biome-ignore lint/correctness/useExhaustiveDependencies: the files it opened with, once there is a list to compare them with.
  useEffect(() => {
    if (files?.length && query.data) addFiles(files)
  }, [files, Boolean(query.data)])

  const addPastedText = () => {
    const table = parsePastedTable(pasted)
    if (!table) return toast.error('Nothing to import — paste at least one name per line.')
    const count = table.rows.length
    if (count > mostPasted) {
      return toast.error('Too many rows pasted (limit 2000). Split into smaller batches.')
    }
    const source = pastedSource(table)
    setSources([...sources, source])
    setPasted('')
    if (table.headers.join() !== 'Name') {
      setStep('mapping')
      return toast.message(`Pasted ${plural(count, 'row')} — confirm column mapping.`)
    }
    const built = buildPreviewRowsFromMapping(
      source,
      shareClasses,
      defaultClassId,
      settings.currency,
    )
    if (built.length === 0) return toast.error("Couldn't extract any names from the pasted text.")
    showRows(built, rows)
    toast.success(`Added ${plural(built.length, 'pasted shareholder')}`)
  }

  const confirmColumnMapping = () => {
    const tabular = sources.filter(isTabular)
    const unnamed = tabular.find(({ mapping }) => !mapping.name)
    if (unnamed) return toast.error(`${unnamed.fileName}: please map the Name column`)
    const stored = allClasses.filter((each) => !each.archived_at)
    const found = findNewClasses(tabular, stored)
    const classes = [...stored, ...found]
    const built = tabular.flatMap((source) =>
      buildPreviewRowsFromMapping(source, classes, defaultClassOf(classes), settings.currency),
    )
    if (built.length === 0) return toast.error('No rows could be parsed from your mapping.')
    setNamed(found.map((each) => ({ ...each, price: proposedPrice(each.id, built) })))
    const drafts = sources.flatMap((source) => (isTabular(source) ? [] : source.drafts))
    showRows([...built, ...drafts])
    toast.success(`Mapped ${plural(built.length + drafts.length, 'shareholder')}`)
  }

  const needsClass = shareClasses.length > 0
  const checks = useMemo(() => {
    const chosen = rows.map((row) => ({ ...row, selected: selection.selected.has(row.id) }))
    const duplicates = findDuplicates(chosen)
    return new Map(rows.map((row) => [row.id, validatePreviewRow(row, duplicates, needsClass)]))
  }, [rows, selection.selected, needsClass])

  const commitRows = () => {
    const chosen = rows.filter(({ id, name }) => selection.selected.has(id) && name.trim())
    const mistakes = rows.flatMap(({ id, rowAction }) =>
      selection.selected.has(id) && rowAction !== 'skip' ? (checks.get(id)?.errors ?? []) : [],
    ).length
    if (mistakes > 0) return toast.error(`Fix ${plural(mistakes, 'validation error')} first`)
    const unsure = chosen.filter(({ maybeId }) => maybeId).length
    if (unsure > 0)
      return toast.error(`Say for ${plural(unsure, 'row')} whether you have them first`)
    if (chosen.length === 0) return toast.error('Select at least one shareholder')
    const unpriced = usedClasses.find(lacksPrice)
    if (unpriced) return toast.error(`Enter what a share of ${unpriced.name} was issued for`)
    commit(async () => {
      try {
        await askAboutNewShares(companyId, newSharesOf(chosen, shareholders))
      } catch (error) {
        return toast.message(messageOf(error))
      }
      setDone(0)
      stopped.current = false
      try {
        const { failures: failed } = await commitWizardRows({
          companyId,
          rows: chosen,
          shareholders,
          shareClasses,
          newClasses: usedClasses,
          onProgress: paced(setDone),
          isStopped: () => stopped.current,
        })
        if (failed.size === 0) return onClose()
        setFailures(failed)
        setRows(rows.filter(({ id }) => failed.has(id) || !selection.selected.has(id)))
      } finally {
        setDone(undefined)
      }
    })
  }

  const updateRows = useMemo(
    () => (changed: readonly RosterPreviewRow[]) => {
      const byId = new Map(changed.map((row) => [row.id, row]))
      setRows((before) => before.map((row) => byId.get(row.id) ?? row))
    },
    [],
  )
  const usedClasses = newClasses.filter(({ id }) =>
    rows.some((row) => row.share_class_id === id && selection.selected.has(row.id)),
  )
  const back = () => setStep(step === 'preview' && sources.some(isTabular) ? 'mapping' : 'source')
  const chosenCount = rows.filter(({ id }) => selection.selected.has(id)).length

  return (
    <Dialog
      open
      onOpenChange={() => !committing && onClose()}
      title="Import stakeholders"
      description={
        committing ? 'You can stop at any time. What is stored by then stays.' : descriptions[step]
      }
      size={step === 'preview' ? 'xl' : 'lg'}
    >
      <DialogBody data-dirty={sources.length > 0 || pasted ? '' : undefined}>
        {step === 'source' && (
          <RosterSources
            sources={sources}
            busy={reading}
            pasted={pasted}
            onPastedChange={setPasted}
            onFiles={addFiles}
            onPaste={addPastedText}
            onRemove={(id) => setSources(sources.filter((source) => source.id !== id))}
          />
        )}
        {step === 'mapping' && (
          <RosterMapping
            sources={sources.filter(isTabular)}
            onChange={(changed) =>
              setSources(sources.map((source) => (source.id === changed.id ? changed : source)))
            }
          />
        )}
        {done !== undefined && (
          <Progress
            label="Importing"
            value={done}
            max={chosenCount || 1}
            valueText={`${done} of ${chosenCount}`}
            className="py-10"
          />
        )}
        {step === 'preview' && done === undefined && (
          <>
            {failures.size > 0 && (
              <Notice tone="destructive" title={`${plural(failures.size, 'row')} not imported`}>
                They are still here, each with its reason. The others are stored.
              </Notice>
            )}
            {usedClasses.length > 0 && (
              <NewClassTerms
                classes={usedClasses}
                onChange={(changed) =>
                  setNamed(named.map((each) => (each.id === changed.id ? changed : each)))
                }
              />
            )}
            <RosterPreview
              rows={rows}
              checks={checks}
              selection={selection}
              shareholders={shareholders}
              shareClasses={shareClasses}
              defaultClassId={defaultClassId}
              failures={failures}
              onChange={updateRows}
            />
          </>
        )}
      </DialogBody>
      <DialogFooter>
        {step !== 'source' && !committing && (
          <Button variant="ghost" className="mr-auto" onClick={back}>
            Back
          </Button>
        )}
        {committing ? (
          <Button
            variant="outline"
            onClick={() => {
              stopped.current = true
            }}
          >
            Stop
          </Button>
        ) : (
          <DialogClose>Cancel</DialogClose>
        )}
        {step === 'source' && (
          <Button
            disabled={sources.length === 0 || reading}
            onClick={() => (sources.some(isTabular) ? setStep('mapping') : setStep('preview'))}
          >
            Next
          </Button>
        )}
        {step === 'mapping' && <Button onClick={confirmColumnMapping}>Preview</Button>}
        {step === 'preview' && !committing && (
          <Button onClick={commitRows}>{`Import ${plural(chosenCount, 'stakeholder')}`}</Button>
        )}
      </DialogFooter>
    </Dialog>
  )
}
