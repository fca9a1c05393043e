import { ArrowLeft, Download, FolderInput, Scale, Send } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import type { PaperFormat } from '#core/papers/savePaper.ts'
import { Button } from '#core/ui/Button.tsx'
import { confirm } from '#core/ui/confirm.tsx'
import { Input } from '#core/ui/Input.tsx'
import { DropdownMenu, MenuItem } from '#core/ui/Menu.tsx'
import { SegmentedControl } from '#core/ui/SegmentedControl.tsx'
import type { RichDocument } from '#lib/richText/document.ts'
import { collectVariableKeys } from '#lib/templates/resolveVariables.ts'
import { registryWith } from '#lib/templates/variables.ts'
import { plural } from '#lib/text.ts'
import { useEquity } from '../../../frame/EquityProvider.tsx'
import { effectiveValues } from '../form/draftFields.ts'
import { useAutofill } from '../form/useAutofill.ts'
import { DraftPreview } from '../output/DraftPreview.tsx'
import { type FiledAgreement, useDraftOutput } from '../output/useDraftOutput.ts'
import type { DraftSummary } from '../store/drafts.ts'
import { findTemplate } from '../store/templateList.ts'
import type { OptionSelection, StudioDraft } from '../template.ts'
import { DraftPanel } from './DraftPanel.tsx'
import { SaveNotice } from './SaveNotice.tsx'
import { StudioEditor } from './StudioEditor.tsx'
import { useOpenDraft } from './useOpenDraft.ts'

interface DraftEditorProps {
  opened: StudioDraft
  /** False for one that has just been begun. */
  isStored: boolean
  drafts: readonly DraftSummary[]
  onClose: () => void
  /** Opens another state of this draft. */
  onOpen: (id: string) => Promise<void>
  onSend?: (filed: FiledAgreement) => void
}

const formats: { format: PaperFormat; label: string }[] = [
  { format: 'pdf', label: 'PDF' },
  { format: 'docx', label: 'Word (DOCX)' },
  { format: 'html', label: 'Web page (HTML)' },
]

/** An agreement with its text, its fields and its clauses. */
export function DraftEditor({
  opened,
  isStored,
  drafts,
  onClose,
  onOpen,
  onSend,
}: DraftEditorProps) {
  const { companyId, canEdit, settings } = useEquity()
  const open = useOpenDraft(companyId, opened, isStored)
  const { draft, change } = open
  const records = useAutofill(drafts)
  const [notice, setNotice] = useState<string>()
  const [view, setView] = useState<'write' | 'preview'>(canEdit ? 'write' : 'preview')
  const registry = useMemo(() => registryWith(draft.customVariables), [draft.customVariables])
  const output = useDraftOutput(draft, registry)

  // A new document begins with what the company's records say, as soon as they are there.
  const isPrepared = useRef(isStored)
  useEffect(() => {
    if (isPrepared.current || !records.isReady) return
    isPrepared.current = true
    const filled = records.fill(draft)
    open.prepare(filled.draft)
    setNotice(filled.notice)
  })

  const refill = (next: StudioDraft, shareholder?: Parameters<typeof records.fill>[1]) => {
    const filled = records.fill(next, shareholder)
    change(() => filled.draft)
    setNotice(filled.notice)
  }

  const choose = async (selection: OptionSelection) => {
    const template = findTemplate(draft.templateKey, [])
    if (!template?.buildBody) return
    const built = template.buildBody(draft.optionSelection ?? {})
    if (!isSameText(built, draft.body)) {
      const isSure = await confirm({
        title: 'Write the text anew?',
        description:
          'Another choice of clauses replaces the whole text, and with it the changes that were made to it by hand. What you filled in stays.',
        confirmLabel: 'Replace the text',
        destructive: true,
      })
      if (!isSure) return
    }
    refill({ ...draft, optionSelection: selection, body: template.buildBody(selection) })
  }

  const file = async (format: PaperFormat) => {
    // What was filed should be found again as a draft too.
    change((latest) => latest)
    const filed = await output.fileDraftToVault(format)
    await open.flush()
    return filed
  }
  const send = async () => {
    const values = effectiveValues(registry, draft.context)
    const empty = collectVariableKeys(draft.body).filter((key) => (values[key] ?? '') === '')
    const names = empty.map((key) => registry[key]?.label ?? key).join(', ')
    const isSure =
      empty.length === 0 ||
      (await confirm({
        title: `Send it with ${plural(empty.length, 'empty field')}?`,
        description: `Their names would stand in brackets in the signed text: ${names}.`,
        confirmLabel: 'Send anyway',
        cancelLabel: 'Fill them in',
      }))
    const filed = isSure && (await file('pdf'))
    if (filed) onSend?.(filed)
  }
  const close = async () => {
    if (await open.leave()) onClose()
  }

  return (
    <div className="-mx-6 -mb-6 flex h-[calc(100%+1.5rem)] min-h-0 flex-col border-t">
      <header className="flex shrink-0 flex-wrap items-center gap-2 border-b px-4 py-2">
        <Button variant="ghost" size="sm" onClick={close}>
          <ArrowLeft aria-hidden />
          Studio
        </Button>
        <Input
          aria-label="Document title"
          value={draft.title}
          disabled={!canEdit}
          onValueChange={(title) => change((latest) => ({ ...latest, title }))}
          className="w-40 min-w-0 flex-1 border-transparent bg-transparent font-semibold text-base"
        />
        <SaveNotice open={open} companyId={companyId} onOpen={onOpen} />
        <SegmentedControl
          label="View"
          options={[
            { value: 'write', label: 'Write' },
            { value: 'preview', label: 'Preview' },
          ]}
          value={view}
          onValueChange={setView}
        />
        <DropdownMenu
          align="end"
          trigger={
            <Button variant="outline" busy={output.busy?.startsWith('save')}>
              <Download aria-hidden />
              Download
            </Button>
          }
        >
          {formats.map(({ format, label }) => (
            <MenuItem key={format} onClick={() => void output.saveDraftFile(format)}>
              {label}
            </MenuItem>
          ))}
        </DropdownMenu>
        {canEdit && (
          <DropdownMenu
            align="end"
            trigger={
              <Button
                variant={onSend ? 'outline' : 'default'}
                busy={output.busy?.startsWith('vault')}
              >
                <FolderInput aria-hidden />
                File
              </Button>
            }
          >
            {formats.map(({ format, label }) => (
              <MenuItem key={format} onClick={() => void file(format)}>
                {label}
              </MenuItem>
            ))}
          </DropdownMenu>
        )}
        {canEdit && onSend && (
          <Button onClick={send}>
            <Send aria-hidden />
            Send for signature
          </Button>
        )}
      </header>
      <div className="flex min-h-0 flex-1">
        <div className="flex min-w-0 flex-1 flex-col">
          {view === 'write' ? (
            <StudioEditor
              value={draft.body}
              onChange={(body: RichDocument) => change((latest) => ({ ...latest, body }))}
              registry={registry}
              editable={canEdit}
              className="min-h-0 flex-1 overflow-y-auto"
            />
          ) : (
            <DraftPreview draft={draft} registry={registry} />
          )}
          <p className="flex shrink-0 items-center gap-2 border-t px-4 py-1.5 text-muted-foreground text-xs">
            <Scale aria-hidden className="size-3.5 shrink-0" />A first draft and no legal advice.
            Have your counsel review it before anyone signs.
          </p>
        </div>
        <DraftPanel
          draft={draft}
          registry={registry}
          records={records}
          notice={notice}
          currency={draft.currency ?? settings.currency}
          canEdit={canEdit}
          change={change}
          onPick={(next, created) => refill(next, created && { shareholder: created })}
          onChooseClauses={choose}
        />
      </div>
    </div>
  )
}

/** The editor adds attributes that say nothing, such as an alignment that nobody chose. */
const isSameText = (a: RichDocument, b: RichDocument): boolean => bare(a) === bare(b)
const bare = (document: RichDocument) =>
  JSON.stringify(document, (_, value) => {
    if (typeof value !== 'object' || value === null || Array.isArray(value)) return value
    const entries = Object.entries(value).filter(
      ([, held]) => held !== null && held !== undefined && JSON.stringify(held) !== '{}',
    )
    return Object.fromEntries(entries.sort(([x], [y]) => x.localeCompare(y)))
  })
