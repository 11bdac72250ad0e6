/** How people are called in what the server writes to them. */

export const traineeName = ({ name, email }: { name: string | null; email: string }): string =>
  name || email.split('@')[0]!

export const coachName = (coach: { name: string | null } | null): string => coach?.name || 'המאמן'
