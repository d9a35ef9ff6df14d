export * from "../../bench/groups/chat/probe";
