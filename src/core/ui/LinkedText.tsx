import { Fragment } from 'react'

const address = /(https?:\/\/[^\s<>"]+[^\s<>".,;:!?)\]])/

/** Somebody's plain text, with the web addresses in it to be pressed. */
export const LinkedText = ({ children }: { children: string }) =>
  children.split(address).map((part, i) =>
    // Every second part is an address.
    i % 2 ? (
      <a
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text keep their order.
        key={i}
        href={part}
        target="_blank"
        rel="noopener noreferrer nofollow"
        className="break-all text-primary underline underline-offset-2"
      >
        {part}
      </a>
    ) : (
      // biome-ignore lint/suspicious/noArrayIndexKey: the parts of a text keep their order.
      <Fragment key={i}>{part}</Fragment>
    ),
  )
