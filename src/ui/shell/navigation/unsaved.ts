/** The screens on which something would be lost, by the ids of their routes. */
const unsaved = new Set<number>();

/** The result ends that. */
export function noteUnsaved(route: number): () => void {
  unsaved.add(route);
  return () => void unsaved.delete(route);
}

export const isUnsaved = ({ id }: { id: number }): boolean => unsaved.has(id);
