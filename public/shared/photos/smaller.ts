/** Phones take photos of many megabytes. Before one is uploaded, it is made as small as its use allows. */
interface Size {
  /** Pixels of the longer side, at most. */
  longest: number
  /** "image/jpeg"; the photo's own type unless given. */
  type?: string
  /** From 0 to 1. With it, small photos are written anew as well. */
  quality?: number
}

/** Null when this browser can't read the photo, or can't write that type: the photo itself is then the best there is. */
export async function smaller(
  photo: Blob,
  { longest, type = photo.type, quality }: Size,
): Promise<Blob | null> {
  const picture = await createImageBitmap(photo).catch(() => null)
  if (!picture) return null
  const scale = Math.min(1, longest / Math.max(picture.width, picture.height))
  if (scale === 1 && type === photo.type && !quality) return photo
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(picture.width * scale)
  canvas.height = Math.round(picture.height * scale)
  canvas.getContext('2d')!.drawImage(picture, 0, 0, canvas.width, canvas.height)
  picture.close()
  const copy = await new Promise<Blob | null>((done) => canvas.toBlob(done, type, quality ?? 0.85))
  return copy?.type === type ? copy : null
}
