export { openGallery } from "@/ui/kit/gallery/openGallery";
