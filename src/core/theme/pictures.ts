/*
 * Gathers the addresses of the fallback and reaction pictures. With `?no-inline` Vite keeps each
 * one a separate file, however small, instead of writing it into the script as a data URL.
 */
import dislike from "@/assets/art/pictures/dislike.png?no-inline";
import defaultGroupImage from "@/assets/art/pictures/group.png?no-inline";
import heart from "@/assets/art/pictures/heart.png?no-inline";
import laugh from "@/assets/art/pictures/laugh.png?no-inline";
import like from "@/assets/art/pictures/like.png?no-inline";
import defaultImage from "@/assets/art/pictures/person.png?no-inline";
import question from "@/assets/art/pictures/question.png?no-inline";
import sad from "@/assets/art/pictures/sad.png?no-inline";
import smile from "@/assets/art/pictures/smile.png?no-inline";

export { defaultGroupImage, defaultImage };

export const reactionPictures = { like, heart, smile, laugh, sad, dislike, question };
