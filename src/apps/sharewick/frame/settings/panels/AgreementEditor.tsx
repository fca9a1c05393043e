import DOMPurify from 'dompurify'
import { type ClipboardEvent, useEffect, useRef } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { controlClass } from '#core/ui/controlClass.ts'
import { agreementFields } from '#lib/grants/agreementFields.ts'

const allowed = {
  ALLOWED_TAGS: [
    'h1',
    'h2',
    'h3',
    'p',
    'div',
    'br',
    'b',
    'strong',
    'i',
    'em',
    'u',
    'ul',
    'ol',
    'li',
  ],
  ALLOWED_ATTR: [],
}
const clean = (html: string) => DOMPurify.sanitize(html, allowed)

interface AgreementEditorProps {
  html: string
  onChange: (html: string) => void
  disabled?: boolean
}

/** The text of the agreement as it will read; headings, lists and emphasis survive a paste. */
export function AgreementEditor({ html, onChange, disabled }: AgreementEditorProps) {
  const editor = useRef<HTMLDivElement>(null)

  // React must not write into what is being typed; only a text from elsewhere replaces it.
  useEffect(() => {
    const element = editor.current
    if (element && clean(element.innerHTML) !== html) element.innerHTML = clean(html)
  }, [html])

  const report = () => {
    const element = editor.current
    if (element) onChange(element.textContent?.trim() ? clean(element.innerHTML) : '')
  }
  // Still the only way to insert that Undo takes back.
  const insert = (command: 'insertHTML' | 'insertText', value: string) => {
    editor.current?.focus()
    document.execCommand(command, false, value)
    report()
  }
  const paste = (event: ClipboardEvent) => {
    const pasted = event.clipboardData.getData('text/html')
    if (!pasted) return
    event.preventDefault()
    insert('insertHTML', clean(pasted))
  }

  return (
    <div>
      {/* biome-ignore lint/a11y/useSemanticElements: a text area holds no headings or lists. */}
      <div
        ref={editor}
        role="textbox"
        tabIndex={disabled ? -1 : 0}
        aria-multiline
        aria-label="Agreement text"
        aria-disabled={disabled}
        contentEditable={!disabled}
        suppressContentEditableWarning
        onInput={report}
        onPaste={paste}
        data-placeholder="Paste your agreement here, or write it."
        className={cn(
          controlClass,
          'max-h-96 min-h-40 overflow-y-auto px-4 py-3 leading-6 empty:before:text-muted-foreground empty:before:content-[attr(data-placeholder)]',
          '[&_:is(h1,h2,h3)]:mt-3 [&_:is(h1,h2,h3)]:font-semibold [&_h1]:text-lg [&_li]:ml-5 [&_ol]:list-decimal [&_p]:my-2 [&_ul]:list-disc',
        )}
      />
      {!disabled && (
        <div className="mt-2 flex flex-wrap items-center gap-1">
          <span className="mr-1 text-muted-foreground text-xs">Fill in from the grant:</span>
          {agreementFields.map(({ key, label }) => (
            <Button
              key={key}
              variant="outline"
              size="sm"
              // Keeps the place in the text at which the field is to stand.
              onMouseDown={(event) => event.preventDefault()}
              onClick={() => insert('insertText', `{{${key}}}`)}
            >
              {label}
            </Button>
          ))}
        </div>
      )}
    </div>
  )
}
