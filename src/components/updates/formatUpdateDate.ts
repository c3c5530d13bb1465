/** Null for what is no date. */
export function formatUpdateDate(value: string | null): string | null {
  const date = new Date(value ?? '');
  if (Number.isNaN(date.getTime())) return null;
  return date.toLocaleString('pt-BR', {
    day: '2-digit',
    month: '2-digit',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
  });
}
