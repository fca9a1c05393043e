/** The picture on a template's card, if it has one. */
export const Cover = ({ address }: { address: string | null }) =>
  address && (
    <img
      src={address}
      alt=""
      loading="lazy"
      className="aspect-4/3 w-full rounded-md bg-muted object-cover"
    />
  )
