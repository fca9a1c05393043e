import { NodeViewContent, type NodeViewProps, NodeViewWrapper } from '@tiptap/react'
import { Check, ChevronDown, Copy, Ellipsis } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { Combobox } from '#core/ui/Combobox.tsx'
import { IconButton } from '#core/ui/IconButton.tsx'
import { DropdownMenu, MenuCheckItem } from '#core/ui/Menu.tsx'
import { toast } from '#core/ui/toast.tsx'
import { languageAfter, languageChoices, languageLabel, languageOf } from './codeLanguages.ts'

const languages = languageChoices.map(({ id, label, otherNames }) => ({
  value: id,
  text: label,
  keywords: otherNames.join(' '),
}))

/** Names the language anew when the code has become another one. Looked at when the writer pauses. */
function useDetectedLanguage({ editor, node, getPos }: NodeViewProps) {
  const code = node.textContent
  const before = useRef(code)
  useEffect(() => {
    if (code === before.current || !editor.isEditable) return
    const timer = setTimeout(() => {
      const language = languageAfter(node.attrs, before.current, code)
      before.current = code
      const position = getPos()
      if (language === node.attrs.language || position === undefined) return
      const { tr } = editor.state
      tr.setNodeAttribute(position, 'language', language)
      // Undo takes back what people did, and this follows from it.
      editor.view.dispatch(tr.setMeta('addToHistory', false))
    }, 400)
    return () => clearTimeout(timer)
  }, [code, editor, node, getPos])
}

export function CodeBlockView(props: NodeViewProps) {
  const { editor, node, updateAttributes } = props
  const { wrap, showLineNumbers, caption } = node.attrs
  const { isEditable } = editor
  useDetectedLanguage(props)
  const language = languageOf(node.attrs, node.textContent)
  const label = languageLabel(language)
  return (
    <NodeViewWrapper
      className="code-block group/code"
      data-wrap={wrap}
      data-line-numbers={showLineNumbers}
    >
      <div contentEditable={false} className="code-tools">
        {isEditable ? (
          <Combobox
            aria-label="Language"
            searchPlaceholder="Find a language…"
            options={languages}
            value={languages.find(({ text }) => text === label)?.value ?? null}
            onValueChange={(chosen) => updateAttributes({ language: chosen, languageLocked: true })}
            popupClassName="w-56"
            trigger={
              <Button variant="ghost" size="sm" className="font-normal text-muted-foreground">
                {label}
                <ChevronDown aria-hidden className="size-3.5" />
              </Button>
            }
          />
        ) : (
          <span className="px-2 text-muted-foreground text-xs">{label}</span>
        )}
        <CopyButton text={node.textContent} />
        {isEditable && (
          <DropdownMenu
            align="end"
            trigger={<IconButton icon={Ellipsis} size="icon-sm" label="More for this code" />}
          >
            <MenuCheckItem checked={wrap} onCheckedChange={(on) => updateAttributes({ wrap: on })}>
              Wrap long lines
            </MenuCheckItem>
            <MenuCheckItem
              checked={showLineNumbers}
              onCheckedChange={(on) => updateAttributes({ showLineNumbers: on })}
            >
              Line numbers
            </MenuCheckItem>
            <MenuCheckItem
              checked={caption !== null}
              onCheckedChange={(on) => updateAttributes({ caption: on ? '' : null })}
            >
              Caption
            </MenuCheckItem>
          </DropdownMenu>
        )}
      </div>
      <pre spellCheck={false}>
        <NodeViewContent<'code'> as="code" />
      </pre>
      {caption !== null &&
        (isEditable ? (
          <input
            aria-label="Caption"
            placeholder="Write a caption…"
            value={caption}
            onChange={(event) => updateAttributes({ caption: event.target.value })}
            className="code-caption"
          />
        ) : (
          <p contentEditable={false} className="code-caption">
            {caption}
          </p>
        ))}
    </NodeViewWrapper>
  )
}

function CopyButton({ text }: { text: string }) {
  const [isCopied, setCopied] = useState(false)
  useEffect(() => {
    if (!isCopied) return
    const timer = setTimeout(() => setCopied(false), 1500)
    return () => clearTimeout(timer)
  }, [isCopied])
  return (
    <IconButton
      icon={isCopied ? Check : Copy}
      size="icon-sm"
      label={isCopied ? 'Copied' : 'Copy code'}
      onClick={() =>
        navigator.clipboard.writeText(text).then(
          () => setCopied(true),
          () => void toast.error('The code could not be copied'),
        )
      }
    />
  )
}
