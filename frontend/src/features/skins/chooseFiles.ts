let input: HTMLInputElement | undefined

/** Lets the user choose pictures; the promise stays open when they would rather not. */
export function chooseFiles(several: boolean) {
  input ??= document.body.appendChild(Object.assign(document.createElement('input'), { type: 'file', accept: '.png', hidden: true }))
  const chooser = input
  chooser.multiple = several
  chooser.value = '' // so that the same file can be chosen again
  return new Promise<File[]>(done => {
    chooser.onchange = () => done([...chooser.files!])
    chooser.click()
  })
}
