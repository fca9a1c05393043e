/*
 * Shows one finished AI answer as a card and lets the reader take it along, either to the
 * clipboard or as a new document row. Both ways pass through `takenText`, so the warning about
 * unverified decisions travels with the words, while the card itself shows the bare text and lists
 * those decisions below it. The document button is there only for people who can edit, and never
 * in the sample practice.
 */
import { Copy, FilePlus2 } from 'lucide-react'
import { loadRecordTexts } from '#apps/scrivana/public.ts'
import { AnswerText } from '#core/ai/AnswerText.tsx'
import { useFrame } from '#core/frame/useFrame.ts'
import { Button } from '#core/ui/Button.tsx'
import { Card } from '#core/ui/Card.tsx'
import { copyText } from '#core/ui/copyText.ts'
import { useBusy } from '#core/ui/useBusy.ts'
import { useJuriva } from '../parts/useJuriva.ts'
import { documents } from '../records/documents.ts'
import { NotVerified } from '../research/NotVerified.tsx'
import { toolOf } from './aiTools.ts'
import { type LegalAiRun, takenText } from './runs.ts'

/** What a tool wrote, to copy or to go on with as a document of the same matter. */
export function RunAnswer({ run }: { run: LegalAiRun }) {
  const { toolLabel, toolId, text, unverified, matterId } = run
  const { scopeId, isSample, canEdit } = useJuriva()
  const { open } = useFrame()
  const [busy, start] = useBusy()
  const keep = () =>
    start(async () => {
      // Both modules are loaded before the row is added, so a failed load leaves no document
      // without text behind.
      const [{ fromMarkdown }, texts] = await Promise.all([
        import('#lib/richText/fromMarkdown.ts'),
        loadRecordTexts(),
      ])
      // The row comes first because its id is what the text is filed under. `toolId` is a plain
      // string on a run, so the compiler won't notice here if 'draft_letter' gets another name;
      // any other tool makes a memo.
      const { id } = await documents.add({
        workspace_id: scopeId ?? '',
        matter_id: matterId,
        title: toolOf(toolId)?.label ?? toolLabel,
        document_type: toolId === 'draft_letter' ? 'letter' : 'memo',
        status: 'draft',
      })
      // Awaited before the editor opens, so that it doesn't open on a document whose text is still
      // being written.
      await texts.openText('juriva_documents', id, fromMarkdown(takenText(run)))
      open(`editor/${id}`)
    })
  return (
    <Card className="flex flex-col gap-4">
      <div className="flex flex-wrap items-center gap-2">
        <h2 className="flex-1 font-semibold">{toolLabel}</h2>
        <Button variant="outline" size="sm" onClick={() => copyText(takenText(run))}>
          <Copy aria-hidden /> Copy
        </Button>
        {canEdit && !isSample && (
          <Button variant="outline" size="sm" busy={busy} onClick={keep}>
            <FilePlus2 aria-hidden /> Make it a document
          </Button>
        )}
      </div>
      <AnswerText text={text} />
      <NotVerified decisions={unverified.map((name) => ({ name }))} />
    </Card>
  )
}
