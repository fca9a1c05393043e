import { ArrowDown, ArrowUp, CaseSensitive, Regex, Replace, WholeWord, X } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { Button } from '#core/ui/Button.tsx'
import { cn } from '#core/ui/cn.ts'
import { IconButton } from '#core/ui/IconButton.tsx'
import { Input } from '#core/ui/Input.tsx'
import { writeFigure } from '#core/ui/notation.ts'
import { toast } from '#core/ui/toast.tsx'
import { useSheet } from '../../workbook/useSheet.ts'

const choices = [
  ['caseSensitive', 'Match case', CaseSensitive],
  ['wholeWord', 'Whole words', WholeWord],
  ['useRegex', 'Regular expression', Regex],
] as const

/** Finds a text in the rows shown, and replaces it. Enter goes to the next match, Escape closes. */
export function FindBar() {
  const { findReplace: find, grid, canEdit } = useSheet()
  const field = useRef<HTMLInputElement>(null)
  const { current } = find
  const place = current && `${current.rowId}:${current.colId}:${current.startIndex}`
  // biome-ignore lint/correctness/useExhaustiveDependencies: only another match moves the grid.
  useEffect(() => {
    if (current) grid.current?.goTo(current.rowId, current.colId)
  }, [place])
  const close = () => {
    find.close()
    grid.current?.focus()
  }
  const follow = (event: KeyboardEvent) => {
    if (event.key === 'Enter') event.shiftKey ? find.goToPrev() : find.goToNext()
    else return
    event.preventDefault()
  }
  const replaceOne = async () => {
    if (await find.replaceCurrent()) return
    toast.warning('This cell can’t hold the new text', { description: 'Nothing was changed.' })
    find.goToNext()
  }
  const replaceEvery = async () => {
    const { replaced, unread } = await find.replaceAll()
    // The button has nothing left to replace, and would take the keys along.
    field.current?.focus()
    const cells = replaced === 1 ? '1 cell' : `${writeFigure(replaced)} cells`
    if (!unread) return void toast.success(`Replaced in ${cells}`)
    toast.warning(`Replaced in ${cells}`, {
      description: `${writeFigure(unread)} could not hold the new text and stay as they were.`,
    })
  }
  return (
    <search
      aria-label="Find in this tab"
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return
        event.preventDefault()
        close()
      }}
      className="flex shrink-0 animate-appear flex-wrap items-center gap-1.5 border-b bg-muted px-3 py-1.5"
    >
      <Input
        ref={field}
        autoFocus
        aria-label="Find"
        placeholder="Find"
        value={find.query}
        onValueChange={find.setQuery}
        onKeyDown={follow}
        className="h-7 w-52"
      />
      {choices.map(([name, label, icon]) => (
        <IconButton
          key={name}
          icon={icon}
          label={label}
          size="icon-sm"
          aria-pressed={find.options[name]}
          onClick={() => find.toggleOption(name)}
          className={cn(find.options[name] && 'bg-primary-tint text-primary')}
        />
      ))}
      <span aria-live="polite" className="min-w-18 text-muted-foreground text-xs tabular-nums">
        {find.query &&
          (find.matches.length
            ? `${writeFigure(find.currentMatchIndex + 1)} of ${writeFigure(find.matches.length)}`
            : find.isTooSlow
              ? 'This expression takes too long'
              : 'No matches')}
      </span>
      <IconButton icon={ArrowUp} label="Previous match" size="icon-sm" onClick={find.goToPrev} />
      <IconButton icon={ArrowDown} label="Next match" size="icon-sm" onClick={find.goToNext} />
      {canEdit && (
        <IconButton
          icon={Replace}
          label="Replace"
          size="icon-sm"
          aria-pressed={find.showReplace}
          onClick={() => find.setShowReplace(!find.showReplace)}
          className={cn(find.showReplace && 'bg-accent')}
        />
      )}
      {canEdit && find.showReplace && (
        <>
          <Input
            aria-label="Replace with"
            placeholder="Replace with"
            value={find.replaceValue}
            onValueChange={find.setReplaceValue}
            onKeyDown={(event) => {
              if (event.key === 'Enter') void replaceOne()
            }}
            className="h-7 w-44"
          />
          <Button variant="outline" size="sm" disabled={!find.matches.length} onClick={replaceOne}>
            Replace
          </Button>
          <Button
            variant="outline"
            size="sm"
            disabled={!find.matches.length}
            onClick={replaceEvery}
          >
            Replace all {find.matches.length > 0 && writeFigure(find.matches.length)}
          </Button>
        </>
      )}
      <IconButton icon={X} label="Close" size="icon-sm" onClick={close} className="ml-auto" />
    </search>
  )
}
