/** Remembers the last result: a screen that is opened again, or beside another, has it at once. */
export function rememberLast<Args extends unknown[], Result>(work: (...args: Args) => Result) {
  let last: { args: Args; result: Result } | undefined
  return (...args: Args): Result => {
    if (!last || args.some((arg, i) => arg !== last?.args[i]))
      last = { args, result: work(...args) }
    return last.result
  }
}
