/** Decodes a picture, drawings included. One from elsewhere can be drawn, and read again, only when it is "anonymous". */
export async function openPicture(
  address: string,
  crossOrigin: 'anonymous' | null = null,
): Promise<HTMLImageElement> {
  const picture = new Image()
  picture.crossOrigin = crossOrigin
  picture.src = address
  await picture.decode()
  return picture
}

/** Lends the picture in a file for as long as it is being drawn. */
export async function withPicture<Drawn>(
  file: Blob,
  draw: (picture: HTMLImageElement) => Drawn | Promise<Drawn>,
): Promise<Drawn> {
  const address = URL.createObjectURL(file)
  try {
    return await draw(await openPicture(address))
  } finally {
    URL.revokeObjectURL(address)
  }
}
