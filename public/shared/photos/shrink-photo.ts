/** Shrinks photos before they are uploaded: phones take photos of many megabytes. */
interface Size {
  /** Maximum length of the longer side, in pixels. */
  longest: number
  /** Type of the result, such as "image/jpeg". The photo's own type by default. */
  type?: string
  /** Compression quality from 0 to 1. If it is set, photos that are small enough are compressed again too. */
  quality?: number
}

/**
 * Returns null if the browser can't read the photo, write that type or spare the memory. Then upload the original.
 * Never rejects.
 */
export const shrinkPhoto = (photo: Blob, size: Size): Promise<Blob | null> =>
  shrink(photo, size).catch(() => null)

async function shrink(photo: Blob, { longest, type = photo.type, quality }: Size): Promise<Blob | null> {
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
