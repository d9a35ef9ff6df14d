import { SearchBarComponent } from "@/ui/kit/fields/SearchBarComponent";
import { useChatSession } from "../session/context";

export function SearchFace() {
  const session = useChatSession();
  const search = (text: string) => session.set({ search: { ...session.get().search, text } });
  return (
    <SearchBarComponent
      autoFocus
      className="grow"
      onChangeText={search}
      handleCancelPress={session.closeSearch}
    />
  );
}
