import type { RecognisedLine } from './bankTransactions.ts'

/** "This looks like a payment of INV-1001 and INV-1004 by Aster Studio." */
export function RecognisedText({
  recognised,
  amount,
}: {
  recognised: RecognisedLine
  amount: number
}) {
  const name = <span className="font-medium">{recognised.name}</span>
  if (recognised.kind === 'transfer') {
    return <>{name} tells of the same money. This looks like a transfer between the two.</>
  }
  let left = amount
  const reached = recognised.numbers.filter((_, i) => {
    const isReached = left > 0.005
    left -= recognised.amounts[i]!
    return isReached
  })
  const more = reached.length - 3
  const numbers =
    more > 0 ? `${reached.slice(0, 3).join(', ')} and ${more} more` : reached.join(' and ')
  return (
    <>
      {recognised.kind === 'invoice' ? 'This looks like a payment of ' : 'This looks like it pays '}
      <span className="font-medium">{numbers}</span>
      {recognised.kind === 'invoice' ? ' by ' : ' of '}
      {name}.
    </>
  )
}
