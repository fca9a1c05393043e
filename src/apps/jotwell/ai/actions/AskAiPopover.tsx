import { Dialog } from '@base-ui/react/dialog'
import { type Editor, posToDOMRect } from '@tiptap/core'
import {
  Brush,
  CornerDownLeft,
  Languages,
  Lightbulb,
  ListTodo,
  type LucideIcon,
  Minimize2,
  Sparkles,
  SpellCheck,
  Text,
  WandSparkles,
} from 'lucide-react'
import { useRef, useState } from 'react'
import { AiNotice } from '#core/ai/AiNotice.tsx'
import { AnswerText } from '#core/ai/AnswerText.tsx'
import { type PassageKit, readPassage, shownAnswer } from '#core/ai/passage.ts'
import { answerContent, insertBelow, putAnswer } from '#core/ai/putAnswer.ts'
import { useAiReady } from '#core/ai/useAiReady.ts'
import { usePlace } from '#core/ai/usePlace.ts'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { Input } from '#core/ui/Input.tsx'
import { Notice } from '#core/ui/Notice.tsx'
import { optionClass, popupClass } from '#core/ui/popupClass.ts'
import { Select } from '#core/ui/Select.tsx'
import { toast } from '#core/ui/toast.tsx'
import { flushPage } from '../../pages/liveDocument.ts'
import { passageDocument } from '../changes/answerDocument.ts'
import { ShimmerText } from '../chat/ShimmerText.tsx'
import { aiActions, languages } from './aiActions.ts'
import { placeAskAiPanel } from './placeAskAiPanel.ts'
import { useAiAction } from './useAiAction.ts'

const icons: Record<string, LucideIcon> = {
  improve_writing: WandSparkles,
  fix_grammar: SpellCheck,
  shorten: Minimize2,
  lengthen: Text,
  summarize: Brush,
  extract_action_items: ListTodo,
  translate: Languages,
  brainstorm: Lightbulb,
}

const kit: PassageKit = { read: passageDocument }

interface AskAiPopoverProps {
  editor: Editor
  pageId: string
  onClose: () => void
}

/** Works on what is marked in a page, and offers the answer in its place. */
export default function AskAiPopover({ editor, pageId, onClose }: AskAiPopoverProps) {
  const isReady = useAiReady()
  // What is marked when it opens, whatever happens to the page meanwhile.
  const [{ from, to }] = useState(editor.state.selection)
  const [panelPlace] = useState(() => placeAskAiPanel(posToDOMRect(editor.view, from, to)))
  const place = usePlace(editor, { from, to })
  const [passage, setPassage] = useState(() => readPassage(editor, { from, to }, kit))
  const hasText = passage.text !== ''
  const { run, reset, loading, error, result, isCut } = useAiAction()
  const [asked, setAsked] = useState<string>()
  const [instruction, setInstruction] = useState('')
  const [language, setLanguage] = useState<(typeof languages)[number]>('English')
  const firstField = useRef<HTMLInputElement>(null)

  const start = async (action: string) => {
    setAsked(action)
    const asked = readPassage(editor, place.current ?? { from, to }, kit)
    setPassage(asked)
    await flushPage(pageId)
    await run({ action, text: asked.text, pageId, language, instruction })
  }
  const use = (put: () => void) => {
    onClose()
    // After the panel has given the focus back.
    setTimeout(put)
  }
  const replace = () => {
    const at = place.current
    if (at && putAnswer(editor, at, passage, result ?? '', kit)) onClose()
  }

  return (
    <Dialog.Root open modal={false} onOpenChange={(next) => !next && onClose()}>
      <Dialog.Portal>
        <Dialog.Popup
          data-overlay
          aria-label="Ask AI"
          style={panelPlace}
          initialFocus={firstField}
          finalFocus={() => editor.view.dom}
          className={cn(
            popupClass,
            'z-50 flex max-h-[min(32.5rem,calc(100dvh-1.5rem))] flex-col gap-2 p-2',
          )}
        >
          <AiNotice className="m-1">You can go on writing.</AiNotice>
          {isReady && (
            <div className="relative">
              <Sparkles
                aria-hidden
                className="pointer-events-none absolute top-2 left-2.5 size-4 text-primary"
              />
              <Input
                ref={firstField}
                value={instruction}
                onValueChange={setInstruction}
                placeholder="Add what you have in mind, then choose below"
                aria-label="What you have in mind"
                className="w-full pl-8"
              />
            </div>
          )}
          {isReady && asked === undefined && (
            <ul className="grid grid-cols-2 gap-x-2 max-sm:grid-cols-1">
              {aiActions.map(({ id, label, needsText }) => {
                const Icon = icons[id] ?? Sparkles
                return (
                  <li key={id} className="flex items-center gap-1">
                    <button
                      type="button"
                      disabled={needsText && !hasText}
                      onClick={() => start(id)}
                      className={cn(
                        optionClass,
                        'flex-1 text-left hover:bg-accent disabled:opacity-50',
                      )}
                    >
                      <Icon aria-hidden className="text-muted-foreground" />
                      {label}
                    </button>
                    {id === 'translate' && (
                      <Select
                        size="sm"
                        aria-label="Translate into"
                        value={language}
                        onValueChange={setLanguage}
                        options={languages.map((value) => ({ value, label: value }))}
                        className="w-28"
                      />
                    )}
                  </li>
                )
              })}
            </ul>
          )}
          {isReady && asked !== undefined && (
            <>
              <div aria-live="polite" className="min-h-16 overflow-y-auto px-2 py-1">
                {loading && <ShimmerText>Writing…</ShimmerText>}
                {error && <Notice tone="warning">{error}</Notice>}
                {result !== undefined && <AnswerText text={shownAnswer(result, passage)} />}
                {isCut && (
                  <Notice tone="warning" title="This answer was cut off" className="mt-2">
                    It got too long. Mark a shorter passage to have all of it.
                  </Notice>
                )}
              </div>
              <div className="flex flex-wrap items-center gap-2 border-t pt-2">
                {result !== undefined && (
                  <>
                    {hasText && !isCut && (
                      <Button size="sm" onClick={replace}>
                        Replace selection
                      </Button>
                    )}
                    <Button
                      size="sm"
                      variant={hasText && !isCut ? 'outline' : 'default'}
                      onClick={() =>
                        use(() =>
                          insertBelow(
                            editor,
                            place.current?.to ?? to,
                            answerContent(editor, passage, result, kit),
                          ),
                        )
                      }
                    >
                      <CornerDownLeft aria-hidden /> Insert below
                    </Button>
                    <Button
                      size="sm"
                      variant="outline"
                      onClick={() =>
                        navigator.clipboard.writeText(shownAnswer(result, passage)).then(
                          () => toast.success('Copied'),
                          () => toast.error('The clipboard can’t be reached'),
                        )
                      }
                    >
                      Copy
                    </Button>
                  </>
                )}
                <Button
                  size="sm"
                  variant="ghost"
                  className="ml-auto"
                  onClick={() => {
                    reset()
                    setAsked(undefined)
                  }}
                >
                  {loading ? 'Stop' : 'Back'}
                </Button>
                {!loading && (
                  <Button size="sm" variant="ghost" onClick={() => start(asked)}>
                    Try again
                  </Button>
                )}
              </div>
            </>
          )}
        </Dialog.Popup>
      </Dialog.Portal>
    </Dialog.Root>
  )
}
