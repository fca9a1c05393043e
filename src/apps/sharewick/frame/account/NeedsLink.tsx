/** In place of the button, where nothing shows yet that the invited address is the user's. */
export function NeedsLink() {
  return (
    <span className="shrink-0 text-end text-muted-foreground text-xs max-sm:w-20">
      Open the link you were sent
    </span>
  )
}
