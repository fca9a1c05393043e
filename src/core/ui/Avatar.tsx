import { useState } from 'react'
import { publicFileAddress } from '#core/files/publicFileAddress.ts'
import { cn } from './cn.ts'

interface AvatarProps {
  /** Its first letters stand in for a missing picture. */
  name: string
  src?: string | null
  className?: string
}

function initialsOf(name: string): string {
  const words = name.trim().split(/\s+/)
  const letters = [words[0], words.length > 1 ? words.at(-1) : '']
  return (
    letters
      .map((word) => [...(word ?? '')][0] ?? '')
      .join('')
      .toUpperCase() || '?'
  )
}

/** A person or company. Its name stands beside it, so it says nothing to screen readers. */
export function Avatar({ name, src, className }: AvatarProps) {
  const [broken, setBroken] = useState<string>()
  return (
    <span
      aria-hidden
      // Drawn and not written: whoever speaks to the page would have to say the letters as well.
      data-initials={src && src !== broken ? undefined : initialsOf(name)}
      className={cn(
        'before:content-[attr(data-initials)] inline-flex size-7 shrink-0 select-none items-center justify-center overflow-hidden rounded-full bg-accent font-medium text-2xs text-muted-foreground',
        className,
      )}
    >
      {src && src !== broken && (
        <img
          src={publicFileAddress(src)}
          alt=""
          onError={() => setBroken(src)}
          className="size-full object-cover"
        />
      )}
    </span>
  )
}
