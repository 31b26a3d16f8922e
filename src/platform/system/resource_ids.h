// The numbers of what lies in resources/. Each kind is a type of its own, so that none is taken for another and no bare
// number for any. tools/rescomp writes their names: text::OffsetPath, icon::Bold, dialog::path_offset::Template.
#pragma once

enum TextId : int {};
enum IconId : int {};
enum CursorId : int {};
enum PictureId : int {};
enum MenuId : int {};
enum AcceleratorsId : int {};
enum DialogId : int {};
