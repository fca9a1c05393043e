import { splitMentions } from '#core/talk/mentions.ts'
import { useColleagues } from '#core/talk/useColleagues.ts'

/** What someone wrote, with the colleagues whom it names. */
export function CommentText({ text }: { text: string }) {
  const pieces = splitMentions(text, useColleagues())
  return (
    <p className="whitespace-pre-wrap break-words">
      {pieces.map(({ text: piece, person }, i) =>
        person ? (
          // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text keep their order.
          <span key={i} title={person.email} className="font-medium text-primary">
            {piece}
          </span>
        ) : (
          piece
        ),
      )}
    </p>
  )
}
