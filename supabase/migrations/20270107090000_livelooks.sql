-- A project's icon may be any: with its colours, or as the address of a picture, it is longer than an emoji.
alter table public.workstep_projects drop constraint workstep_projects_icon_check,
  add constraint workstep_projects_icon_check check (length(icon) <= 2000);
alter table public.workstep_templates drop constraint workstep_templates_icon_check,
  add constraint workstep_templates_icon_check check (length(icon) <= 2000);
