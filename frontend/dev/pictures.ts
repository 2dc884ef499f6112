import type { Plugin } from 'vite'

/** Scenes in the place of local files: "/local/scene/7" is always the same one. */
export const pictures: Plugin = {
  name: 'pictures',
  apply: 'serve',
  configureServer(server) {
    server.middlewares.use((request, _, next) => {
      request.url = request.url!.replace(/^\/local\/skins\//, '/skins/') // saved ones are those that come with the page
      next()
    })
    // What the launcher fetches for the page. The drawings of this folder lie in their addresses.
    server.middlewares.use('/web', async (request, response) => {
      const picture = await fetch(decodeURIComponent(request.url!.slice(1)))
      response.setHeader('Content-Type', picture.headers.get('content-type') ?? '')
      response.end(Buffer.from(await picture.arrayBuffer()))
    })
    server.middlewares.use('/local/scene', (request, response) => {
      const seed = Number(request.url!.slice(1)) || 0
      const hue = (seed * 47) % 360
      const hill = (y: number, light: number, at: number) =>
        `<path d="M0 ${y}Q${200 + (at % 5) * 60} ${y - 130} 480 ${y - 20}T960 ${y - 60}V540H0z" fill="hsl(${hue + 60} 35% ${light}%)"/>`
      response.setHeader('Content-Type', 'image/svg+xml')
      response.end(
        `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 960 540"><linearGradient id="s" x2="0" y2="1"><stop stop-color="hsl(${hue} 60% 35%)"/>` +
          `<stop offset="1" stop-color="hsl(${hue + 40} 80% 78%)"/></linearGradient><rect width="960" height="540" fill="url(#s)"/>` +
          `<circle cx="${140 + ((seed * 211) % 700)}" cy="120" r="42" fill="#fff6d8"/>${hill(380, 42, seed)}${hill(450, 28, seed + 2)}${hill(530, 16, seed + 4)}</svg>`,
      )
    })
  },
}
