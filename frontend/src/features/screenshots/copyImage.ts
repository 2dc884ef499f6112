/** Puts a picture into the clipboard, as the PNG that all programs take. */
export async function copyImage(address: string) {
  // The clipboard wants its promise at once: after a wait, the user's click no longer counts.
  await navigator.clipboard.write([new ClipboardItem({ 'image/png': asPng(address) })])
}

async function asPng(address: string) {
  const picture = await (await fetch(address)).blob()
  if (picture.type === 'image/png') return picture
  const bitmap = await createImageBitmap(picture)
  const canvas = document.createElement('canvas')
  canvas.width = bitmap.width
  canvas.height = bitmap.height
  canvas.getContext('2d')!.drawImage(bitmap, 0, 0)
  return new Promise<Blob>((done, fail) => canvas.toBlob(blob => (blob ? done(blob) : fail(new Error('no picture'))), 'image/png'))
}
