import { Notice } from '#core/ui/Notice.tsx'

/** What a model named from memory. It may not exist, so it never stands among what has a source. */
export function NotVerified({
  decisions,
}: {
  decisions: readonly { name: string; why?: string }[]
}) {
  if (decisions.length === 0) return null
  return (
    <Notice tone="warning" title="Not verified">
      The model named these from memory. Look each of them up before you rely on it.
      <ul className="mt-2 flex list-disc flex-col gap-1 pl-4">
        {decisions.map(({ name, why }) => (
          <li key={name}>
            <span className="font-medium">{name}</span>
            {why && ` — ${why}`}
          </li>
        ))}
      </ul>
    </Notice>
  )
}
