// Runs in the page before its own scripts: window.native, and files dropped on the window.
(() => {
  const handlers = new Map()

  const base64 = (bytes) =>
    new Promise((resolve) => {
      const reader = new FileReader()
      reader.onload = () => resolve(reader.result.slice(reader.result.indexOf(',') + 1))
      reader.readAsDataURL(new Blob([bytes]))
    })

  const native = {
    // The promise is rejected with the error's text as `message`, and its code, if it has one.
    async call(name, args = {}) {
      const values = {}
      for (const [key, value] of Object.entries(args)) values[key] = value instanceof Uint8Array ? await base64(value) : value
      const wanted = [name, JSON.stringify(values)]
      // Every answer comes as the text of an error: a result alone, or what failed and its code.
      const [answer, code] = await window.webkit.messageHandlers.native.postMessage(wanted).catch(({ message }) => JSON.parse(message))
      if (code === undefined) return answer
      throw { message: answer, code }
    },
    // Answers a function that ends the subscription.
    on(event, handler) {
      const added = { handler }
      if (!handlers.has(event)) handlers.set(event, new Set())
      handlers.get(event).add(added)
      return () => handlers.get(event).delete(added)
    },
  }
  Object.defineProperty(window, 'native', { value: Object.freeze(native) })

  // The launcher hands over a list of events with their payloads.
  Object.defineProperty(window, 'receiveNativeEvents', {
    value: (batch) => {
      for (const [event, payload] of JSON.parse(batch))
        for (const { handler } of [...(handlers.get(event) ?? [])]) {
          try {
            handler(payload)
          } catch (error) {
            reportError(error)
          }
        }
    },
  })

  // Each has its path. Packs can be large and are read by the launcher alone, so they come without their contents.
  const readDropped = async (path, number) => {
    const isPack = /\.(zip|mrpack)$/i.test(path)
    const contents = isPack ? [] : [await (await fetch(`/dropped/${number}`)).blob()]
    return Object.assign(new File(contents, path.split('/').at(-1)), { path })
  }

  // WebKitGTK gives a page no files of a drop. The launcher keeps them under /dropped, and the page gets a second drop
  // that carries them. The first one never happens unless the page allows it here.
  addEventListener('dragenter', (event) => event.preventDefault())
  addEventListener('dragover', (event) => {
    if (event.defaultPrevented && event.dataTransfer.dropEffect === 'none') event.dataTransfer.dropEffect = 'copy'
  })
  addEventListener(
    'drop',
    async (event) => {
      const { target, clientX, clientY, dataTransfer } = event
      if (!event.isTrusted || dataTransfer.files.length || !dataTransfer.types.includes('text/uri-list')) return
      event.preventDefault()
      event.stopImmediatePropagation()
      const paths = await (await fetch('/dropped')).json()
      const files = await Promise.all(paths.map(readDropped))
      const drop = new DragEvent('drop', { bubbles: true, cancelable: true, clientX, clientY })
      const data = { files, types: ['Files'], items: [], getData: () => '', dropEffect: 'copy' }
      Object.defineProperty(drop, 'dataTransfer', { value: data })
      target.dispatchEvent(drop)
    },
    true,
  )
})()
