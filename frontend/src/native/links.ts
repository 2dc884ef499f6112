/** The maker's web site; empty while there is none, and then no link to it shows. */
export const website = __SERVICES__.website
export const logPasteName = __SERVICES__.logPasteName
/** Where users get a CurseForge key of their own. */
export const curseforgeConsole = __SERVICES__.curseforgeConsole

export const { packwizWiki, unsupWiki } = __SERVICES__

/** What this build of the launcher can do: settings for the rest do not show. */
export const { hasCurseforgeKey, hasDiscord, hasFeaturedPacks } = __SERVICES__

/** Whether the text is in the clipboard now. */
export const copyText = (text: string) =>
  navigator.clipboard.writeText(text).then(
    () => true,
    () => false,
  )

/** The services that content comes from, as records name them. A record's `source` may also be "local". */
export type Source = 'modrinth' | 'curseforge'

export const sourceLabel = (source: string) => (source === 'curseforge' ? 'CurseForge' : 'Modrinth')
/** The page of any project, by its id. */
export const sourceUrl = (source: string, id: string) =>
  source === 'curseforge' ? `${__SERVICES__.curseforgeWeb}/projects/${id}` : `${__SERVICES__.modrinthWeb}/project/${id}`

/** A picture of a player's face. */
export const avatarUrl = (uuid: string, size = 64) => `${__SERVICES__.avatar}/avatar/${uuid.replaceAll('-', '')}/${size}`

/** The page of a modpack, by its project id. */
export const modpackUrl = (source: string, id: string) =>
  source === 'curseforge' ? `${__SERVICES__.curseforgeWeb}/projects/${id}` : `${__SERVICES__.modrinthWeb}/modpack/${id}`

/** Whether the address may be a repository, whose branches can be listed. */
export const isGithubAddress = (url: string) => url.includes(new URL(__SERVICES__.githubWeb).host + '/')

const appName = encodeURIComponent('Vornick Launcher')

/** Where packs can be shared, with the page that makes an access token and what such a token begins with. */
export const gitHosts = {
  github: {
    label: 'GitHub',
    tokenPage: `${__SERVICES__.githubWeb}/settings/tokens/new?scopes=repo&description=${appName}`,
    tokenStart: 'ghp_…',
    exampleRepo: `${__SERVICES__.githubWeb}/owner/modpack`,
  },
  gitlab: {
    label: 'GitLab',
    tokenPage: `${__SERVICES__.gitlabWeb}/-/user_settings/personal_access_tokens?name=${appName}&scopes=api,write_repository`,
    tokenStart: 'glpat-…',
    exampleRepo: `${__SERVICES__.gitlabWeb}/owner/modpack`,
  },
}
export type GitHost = keyof typeof gitHosts
