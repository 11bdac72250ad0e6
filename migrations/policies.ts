/** Lets the statements of a file run again: PostgreSQL has no `create or replace policy`. */
export const replacingPolicies = (text: string): string =>
  text.replace(/^create policy (.+?) on (\S+)/gm, 'drop policy if exists $1 on $2; $&')
