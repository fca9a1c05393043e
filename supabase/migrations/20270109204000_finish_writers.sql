-- Several people can be in the midst of one section.
alter table public.offerly_content_sections
  drop column written_by,
  drop column written_at,
  -- When each of them last stored something, for the last hour.
  add column writers jsonb not null default '{}';

