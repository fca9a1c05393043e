import { type ReactNode, useState } from 'react'

let canShow: boolean | undefined

/** Some systems have no picture for flags and draw empty boxes or letters in their place. */
function canShowFlags(): boolean {
  if (canShow !== undefined) return canShow
  const context = document.createElement('canvas').getContext('2d', { willReadFrequently: true })
  if (!context) return false
  context.font = '16px sans-serif'
  context.fillText('🇺🇸', 0, 16)
  const { data } = context.getImageData(0, 0, 20, 20)
  canShow = data.some((value, i) => i % 4 === 0 && value !== data[i + 1])
  return canShow
}

interface FlagProps {
  children: string
  /** Where flags can't be shown, and no name stands beside it. */
  instead?: ReactNode
}

/** A flag before the name that says the same. */
export function Flag({ children, instead }: FlagProps) {
  const [isShown] = useState(canShowFlags)
  if (!isShown && instead) return instead
  return (
    <span aria-hidden hidden={!isShown}>
      {children}
    </span>
  )
}
