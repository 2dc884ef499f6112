import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { readFileSync } from 'node:fs'
import { defineConfig } from 'vitest/config'
import { pictures } from './dev/pictures.ts'

// The page needs only a few of the outside addresses; keys and ids stay out of it.
const services = JSON.parse(readFileSync(new URL('../services.json', import.meta.url), 'utf8'))
const pageServices = {
  website: services.website,
  avatar: services.avatar,
  modrinthWeb: services['modrinth-web'],
  curseforgeWeb: services['curseforge-web'],
  githubWeb: services['github-web'],
  gitlabWeb: services['gitlab-web'],
  packwizWiki: services['packwiz-wiki'],
  unsupWiki: services['unsup-wiki'],
  curseforgeConsole: services['curseforge-console'],
  logPasteName: services['log-paste-name'],
  hasCurseforgeKey: services['curseforge-key'] !== '' || services['curseforge-proxy'] !== '',
  hasDiscord: services['discord-application-id'] !== '',
  hasFeaturedPacks: services.featured.length > 0,
}

export default defineConfig({
  plugins: [react(), tailwindcss(), pictures],
  define: { __SERVICES__: JSON.stringify(pageServices) },
  build: {
    target: 'safari17', // what WebKitGTK 2.44 and later understand
    modulePreload: { polyfill: false }, // it would be an inline script
    chunkSizeWarningLimit: 2500, // loaded from memory, not from a network
  },
  test: { environment: 'happy-dom', testTimeout: 30_000 },
})
