import { useState } from 'react'
import { isObject, readList, readText } from '#lib/read.ts'
import { isPicture, webAddress } from '../cells/looks/contacts.ts'

/** The picture of a cell: a link to one, or the first among its files. */
export function pictureOfCell(cell: unknown): string | undefined {
  const candidates = typeof cell === 'string' ? [cell] : readList(cell)
  for (const each of candidates) {
    const address = webAddress(isObject(each) ? readText(each.url, '') : each)
    if (address && isPicture(address)) return address
  }
  return undefined
}

interface CardCoverProps {
  cell: unknown
  fit: string
}

/** A picture across the top of a card. The frame stays without one, so that the cards of a line align. */
export function CardCover({ cell, fit }: CardCoverProps) {
  const address = pictureOfCell(cell)
  const [failed, setFailed] = useState<string>()
  return (
    <div className="h-28 overflow-hidden rounded-t-md border-b bg-muted">
      {address && address !== failed && (
        <img
          src={address}
          alt=""
          loading="lazy"
          draggable={false}
          referrerPolicy="no-referrer"
          onError={() => setFailed(address)}
          className={fit === 'contain' ? 'size-full object-contain' : 'size-full object-cover'}
        />
      )}
    </div>
  )
}
