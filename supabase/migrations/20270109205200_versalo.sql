create table public.versalo_projects (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  description text check (length(description) <= 5000),
  source_language text not null check (source_language ~ '^[A-Za-z-]{2,20}$'),
  target_languages text[] not null check (cardinality(target_languages) between 1 and 50 and array_to_string(target_languages, ',', '?') ~ '^[A-Za-z,-]+$'),
  deadline date,
  status text not null default 'draft' check (status in ('draft', 'in_progress', 'review', 'delivered', 'archived')),
  -- Out of sight, until its files and their texts are gone.
  removed_at timestamptz,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.versalo_projects (workspace_id, updated_at desc, id);
create index on public.versalo_projects (created_by) where created_by is not null;
create index on public.versalo_projects (removed_at) where removed_at is not null;

create table public.versalo_project_templates (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  description text check (length(description) <= 5000),
  source_language text not null check (source_language ~ '^[A-Za-z-]{2,20}$'),
  target_languages text[] not null check (cardinality(target_languages) between 1 and 50 and array_to_string(target_languages, ',', '?') ~ '^[A-Za-z,-]+$'),
  settings jsonb not null default '{}' check (jsonb_typeof(settings) = 'object' and length(settings::text) <= 20000),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.versalo_project_templates (workspace_id, created_at desc, id);
create index on public.versalo_project_templates (created_by) where created_by is not null;

create table public.versalo_files (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  project_id uuid not null references public.versalo_projects (id) on delete cascade,
  name text not null check (length(name) <= 300),
  original_name text not null check (trim(original_name) <> '' and length(original_name) <= 300),
  file_type text not null check (file_type in ('xliff', 'csv', 'text')),
  file_size bigint not null check (file_size >= 0),
  -- The file as it came, from which the translated one is made.
  storage_path text not null check (length(storage_path) <= 500),
  -- In all its languages.
  segment_count int not null default 0,
  source_language text not null check (source_language ~ '^[A-Za-z-]{2,20}$'),
  -- "importing" until all its texts are in, and "removed" until they are gone.
  status text not null default 'importing' check (status in ('importing', 'ready', 'removed')),
  metadata jsonb not null default '{}' check (jsonb_typeof(metadata) = 'object' and length(metadata::text) <= 20000),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.versalo_files (project_id, created_at, id);
create index on public.versalo_files (workspace_id);
create index on public.versalo_files (created_by) where created_by is not null;
create index on public.versalo_files (created_at) where status <> 'ready';

-- A file in one language: what people work on. The database counts along.
create table public.versalo_translations (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  project_id uuid not null references public.versalo_projects (id) on delete cascade,
  file_id uuid not null references public.versalo_files (id) on delete cascade,
  language text not null check (language ~ '^[A-Za-z-]{2,20}$'),
  is_open boolean not null default false,
  -- The highest number among its segments, by which they are read in parts.
  last_number int not null default 0,
  untranslated int not null default 0,
  draft int not null default 0,
  translated int not null default 0,
  confirmed int not null default 0,
  locked int not null default 0,
  untranslated_words int not null default 0,
  draft_words int not null default 0,
  translated_words int not null default 0,
  confirmed_words int not null default 0,
  locked_words int not null default 0,
  unique (file_id, language)
);
create index on public.versalo_translations (project_id, id);
create index on public.versalo_translations (workspace_id, id);

create table public.versalo_segments (
  id uuid primary key default gen_random_uuid(),
  translation_id uuid not null references public.versalo_translations (id) on delete cascade,
  segment_number int not null check (segment_number > 0),
  -- Of a text with plurals: which of the language's forms it is.
  plural_form int not null default 0 check (plural_form between 0 and 9),
  source_text text not null check (length(source_text) <= 100000),
  target_text text not null default '' check (length(target_text) <= 200000),
  status text not null default 'untranslated' check (status in ('untranslated', 'draft', 'translated', 'confirmed', 'locked')),
  match_percent int not null default 0 check (match_percent between 0 and 100),
  notes text check (length(notes) <= 10000),
  -- What the file says of the place of a text, which keeps "Open" as a command apart from "Open" as a state, and its explanation.
  context_before text check (length(context_before) <= 10000),
  context_after text check (length(context_after) <= 10000),
  tags text[] not null default '{}' check (cardinality(tags) <= 50 and length(array_to_string(tags, '')) <= 20000),
  word_count int not null check (word_count >= 0),
  char_count int not null check (char_count >= 0),
  review_status text check (review_status in ('approved', 'rejected', 'changes_requested')),
  -- How the present text came about.
  revision_type text not null default 'edit' check (revision_type in ('edit', 'mt', 'propagate', 'revert')),
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (translation_id, segment_number, plural_form)
);

-- The pair in the memory that a confirmed segment stands for: a correction takes it out.
create table app.versalo_remembered (
  segment_id uuid primary key references public.versalo_segments (id) on delete cascade,
  memory_id uuid not null references public.versalo_translation_memory (id) on delete cascade
);
create index on app.versalo_remembered (memory_id);

create table public.versalo_segment_revisions (
  id uuid primary key default gen_random_uuid(),
  segment_id uuid not null references public.versalo_segments (id) on delete cascade,
  project_id uuid not null references public.versalo_projects (id) on delete cascade,
  previous_text text not null,
  new_text text not null,
  previous_status text not null,
  new_status text not null,
  revision_type text not null default 'edit' check (revision_type in ('edit', 'mt', 'propagate', 'revert')),
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.versalo_segment_revisions (segment_id, created_at desc, id);
create index on public.versalo_segment_revisions (project_id);
create index on public.versalo_segment_revisions (created_by) where created_by is not null;

create table public.versalo_segment_comments (
  id uuid primary key default gen_random_uuid(),
  segment_id uuid not null references public.versalo_segments (id) on delete cascade,
  translation_id uuid not null references public.versalo_translations (id) on delete cascade,
  project_id uuid not null references public.versalo_projects (id) on delete cascade,
  parent_id uuid references public.versalo_segment_comments (id) on delete cascade,
  author_id uuid default auth.uid() references auth.users (id) on delete set null,
  comment_text text not null check (trim(comment_text) <> '' and length(comment_text) <= 10000),
  comment_type text not null default 'comment' check (comment_type in ('comment', 'review_approve', 'review_reject', 'review_request_change')),
  -- The words that a verdict was about.
  about_text text check (length(about_text) <= 200000),
  resolved boolean not null default false,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.versalo_segment_comments (segment_id, created_at, id);
create index on public.versalo_segment_comments (translation_id);
create index on public.versalo_segment_comments (project_id);
create index on public.versalo_segment_comments (parent_id) where parent_id is not null;
create index on public.versalo_segment_comments (author_id) where author_id is not null;

create table public.versalo_glossary_terms (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  source_term text not null check (trim(source_term) <> '' and length(source_term) <= 500),
  target_term text not null check (length(target_term) <= 500),
  source_language text not null check (source_language ~ '^[A-Za-z-]{2,20}$'),
  target_language text not null check (target_language ~ '^[A-Za-z-]{2,20}$'),
  definition text check (length(definition) <= 5000),
  context_example text check (length(context_example) <= 5000),
  category text check (length(category) <= 200),
  part_of_speech text check (length(part_of_speech) <= 100),
  notes text check (length(notes) <= 5000),
  is_forbidden boolean not null default false,
  case_sensitive boolean not null default false,
  exact_match boolean not null default false,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique nulls not distinct (workspace_id, source_language, target_language, source_term, target_term, category)
);
-- A text is searched for the terms in it by their first letters.
create index on public.versalo_glossary_terms (workspace_id, source_language, target_language, left(lower(source_term), 5));
create index on public.versalo_glossary_terms (created_by) where created_by is not null;

-- Exports for other people: what was written here after one stays, when its file comes back.
create table public.versalo_exports (
  id uuid primary key default gen_random_uuid(),
  translation_id uuid not null references public.versalo_translations (id) on delete cascade,
  format text not null check (length(format) <= 40),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.versalo_exports (translation_id, created_at desc, id);
create index on public.versalo_exports (created_by) where created_by is not null;

-- Many segments handed to the model, done without an open window.
create table public.versalo_machine_runs (
  id uuid primary key default gen_random_uuid(),
  translation_id uuid not null references public.versalo_translations (id) on delete cascade,
  status text not null default 'running' check (status in ('running', 'done', 'stopped', 'failed')),
  total int not null,
  done int not null default 0,
  -- Those whose translation lost a tag on the way.
  left_out int not null default 0,
  last_number int not null default 0,
  last_form int not null default 9,
  failure text,
  created_by uuid not null references auth.users (id) on delete cascade,
  created_at timestamptz not null default now()
);
create index on public.versalo_machine_runs (translation_id, created_at desc, id);
create unique index on public.versalo_machine_runs (translation_id) where status = 'running';
create index on public.versalo_machine_runs (created_by);

create table public.versalo_daily_figures (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  day date not null,
  user_id uuid references auth.users (id) on delete set null,
  confirmed int not null default 0,
  translated int not null default 0,
  tm_added int not null default 0
);
create unique index on public.versalo_daily_figures (workspace_id, day, user_id) nulls not distinct;
create index on public.versalo_daily_figures (user_id) where user_id is not null;

-- Rules of the workspace beside those that every file is checked by.
create table public.versalo_qa_rules (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  category text not null default 'custom' check (length(category) <= 40),
  pattern text not null check (pattern <> '' and length(pattern) <= 2000),
  flags text not null default '' check (flags ~ '^[dgimsuvy]{0,8}$'),
  type text not null default 'must_not_match' check (type in ('must_match', 'must_not_match')),
  scope text not null default 'target' check (scope in ('source', 'target', 'both')),
  severity text not null default 'warning' check (severity in ('error', 'warning', 'info')),
  message text not null check (trim(message) <> '' and length(message) <= 500),
  enabled boolean not null default true,
  languages text[] not null default '{}' check (cardinality(languages) <= 100),
  auto_fix text check (length(auto_fix) <= 2000),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.versalo_qa_rules (workspace_id, created_at, id);
create index on public.versalo_qa_rules (created_by) where created_by is not null;

-- Which of the usual rules a workspace has off, and how much it minds them.
create table public.versalo_settings (
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  key text not null check (key ~ '^[a-z]+\.[A-Za-z-]{1,60}$'),
  value jsonb not null check (length(value::text) <= 2000),
  updated_by uuid references auth.users (id) on delete set null,
  primary key (workspace_id, key)
);
create index on public.versalo_settings (updated_by) where updated_by is not null;

create table public.versalo_user_settings (
  id uuid primary key default gen_random_uuid(),
  user_id uuid not null default auth.uid() references auth.users (id) on delete cascade,
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  default_source_language text check (default_source_language ~ '^[A-Za-z-]{2,20}$'),
  default_target_language text check (default_target_language ~ '^[A-Za-z-]{2,20}$'),
  editor_font_size int check (editor_font_size between 8 and 40),
  auto_propagate boolean,
  preferences jsonb not null default '{}' check (length(preferences::text) <= 20000),
  updated_at timestamptz not null default now(),
  unique (user_id, workspace_id)
);
create index on public.versalo_user_settings (workspace_id);

alter table public.versalo_translation_memory add column neighbours int[] not null default '{}';
create index on public.versalo_translation_memory using gin (neighbours);

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function public.versalo_figures(p_workspace_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_workspace_id = any (app.my_workspaces()) then raise exception 'You’re not a member of this workspace.' using errcode = '42501'; end if;
  return (
    with t as materialized (
      select t.*, untranslated + draft + translated + confirmed + locked as segments,
        untranslated_words + draft_words + translated_words + confirmed_words + locked_words as words, f.source_language
      from public.versalo_translations t join public.versalo_files f on f.id = t.file_id where t.workspace_id = p_workspace_id and t.is_open
    )
    select jsonb_build_object(
      'overview', (select jsonb_build_object(
        'totalProjects', (select count(*) from public.versalo_projects where workspace_id = p_workspace_id and removed_at is null),
        'totalFiles', count(distinct file_id), 'totalSegments', coalesce(sum(segments), 0), 'totalWords', coalesce(sum(words), 0),
        'totalTMEntries', (select count(*) from public.versalo_translation_memory where workspace_id = p_workspace_id),
        'totalGlossaryTerms', (select count(*) from public.versalo_glossary_terms where workspace_id = p_workspace_id),
        'completionRate', coalesce(round(100.0 * sum(confirmed + locked) / nullif(sum(segments), 0)), 0),
        'untranslatedSegments', coalesce(sum(untranslated), 0), 'draftSegments', coalesce(sum(draft), 0), 'translatedSegments', coalesce(sum(translated), 0),
        'confirmedSegments', coalesce(sum(confirmed), 0), 'lockedSegments', coalesce(sum(locked), 0)) from t),
      'projectAnalytics', (select coalesce(jsonb_agg(to_jsonb(r)), '[]') from (
        select p.id, p.name, p.status, coalesce(sum(t.segments), 0) as "totalSegments", coalesce(sum(t.words), 0) as "totalWords",
          coalesce(round(100.0 * sum(t.confirmed + t.locked) / nullif(sum(t.segments), 0)), 0) as "completionRate"
        from public.versalo_projects p left join t on t.project_id = p.id
        where p.workspace_id = p_workspace_id and p.removed_at is null group by p.id order by p.updated_at desc, p.id limit 500) r),
      'languagePairStats', (select coalesce(jsonb_agg(to_jsonb(r)), '[]') from (
        select source_language as source, language as target, sum(segments) as "segmentCount", sum(confirmed + locked) as "confirmedCount"
        from t group by 1, 2 order by 3 desc, 1, 2) r),
      'dailyActivity', (select jsonb_agg(to_jsonb(r) order by r.date) from (
        select d::date as date, coalesce(sum(f.confirmed), 0) as confirmed, coalesce(sum(f.translated), 0) as translated, coalesce(sum(f.tm_added), 0) as "tmAdded"
        from generate_series(app.workspace_day(p_workspace_id) - 13, app.workspace_day(p_workspace_id), interval '1 day') d
        left join public.versalo_daily_figures f on f.workspace_id = p_workspace_id and f.day = d::date group by d) r)));
end $$;

select app.offer('public.versalo_figures(uuid)', 'authenticated');

create or replace function app.versalo_project(p_project_id uuid) returns public.versalo_projects
language plpgsql stable security definer set search_path = '' as $$
declare v public.versalo_projects;
begin
  select * into v from public.versalo_projects
  where id = p_project_id and removed_at is null and workspace_id = any (app.my_workspaces('editor'));
  if v.id is null then raise exception 'You may not add files here, or the project is gone.' using errcode = '42501'; end if;
  return v;
end $$;

create or replace function app.versalo_may_use_files(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not exists (
    select from unnest(p_paths) path left join public.versalo_projects p
      on p.id = app.as_id(split_part(path, '/', 3)) and p.workspace_id = app.as_id(split_part(path, '/', 1))
    where p.id is null)
$$;

create or replace function public.versalo_begin_file(p_project_id uuid, p_file jsonb, p_languages text[]) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_project constant public.versalo_projects := app.versalo_project(p_project_id);
  v_id uuid;
begin
  if cardinality(p_languages) not between 1 and 50 then
    raise exception 'Choose the languages that the file is to be translated into.' using errcode = 'PT422';
  elsif not starts_with(p_file ->> 'storage_path', v_project.id || '/') then
    raise exception 'The file doesn’t lie in this project.' using errcode = '42501';
  end if;
  insert into public.versalo_files (workspace_id, project_id, name, original_name, file_type, file_size, storage_path, source_language, metadata, created_by)
  values (v_project.workspace_id, v_project.id, p_file ->> 'name', p_file ->> 'original_name', p_file ->> 'file_type', (p_file ->> 'file_size')::bigint,
    p_file ->> 'storage_path', p_file ->> 'source_language', coalesce(p_file -> 'metadata', '{}'), auth.uid())
  returning id into v_id;
  insert into public.versalo_translations (workspace_id, project_id, file_id, language)
  select v_project.workspace_id, v_project.id, v_id, l from unnest(p_languages) with ordinality o (l, n) group by l order by min(n);
  return v_id;
end $$;

select app.offer('public.versalo_begin_file(uuid,jsonb,text[])', 'authenticated');

create or replace function app.versalo_coming_file(p_file_id uuid) returns public.versalo_files
language plpgsql stable security definer set search_path = '' as $$
declare v public.versalo_files;
begin
  select * into v from public.versalo_files where id = p_file_id and status = 'importing' and created_by = auth.uid();
  if v.id is null then raise exception 'This file isn’t coming in any more. Add it again.' using errcode = '42501'; end if;
  perform app.versalo_project(v.project_id);
  return v;
end $$;

create or replace function public.versalo_add_units(p_file_id uuid, p_units jsonb) returns void
language plpgsql security definer set search_path = '' as $$
declare v constant public.versalo_files := app.versalo_coming_file(p_file_id);
begin
  if jsonb_array_length(app.list(p_units)) > 5000 then raise exception 'At most 5,000 texts can be added at once.' using errcode = 'PT413'; end if;
  perform set_config('app.is_staging', 'on', true);
  -- What was sent twice, since its answer was lost, counts once.
  insert into public.versalo_segments (translation_id, segment_number, plural_form, source_text, target_text, status, match_percent,
    context_before, context_after, tags, word_count, char_count)
  select t.id, u.number, coalesce(u.form, 0), u.source, coalesce(k.target, ''),
    case when k.target is null then 'untranslated' when u.draft then 'draft' else 'translated' end, case when k.target is null then 0 else 100 end,
    u.before, u.after, coalesce(u.tags, '{}'), u.words, u.chars
  from jsonb_to_recordset(p_units) u (number int, form int, source text, target text, draft boolean, "in" text, "only" text, before text, after text,
    tags text[], words int, chars int)
  join public.versalo_translations t on t.file_id = v.id and t.language = coalesce(u."only", t.language)
  cross join lateral (select case when u."in" = t.language then nullif(u.target, '') end as target) k
  on conflict (translation_id, segment_number, plural_form) do nothing;
end $$;

select app.offer('public.versalo_add_units(uuid,jsonb)', 'authenticated');

create or replace function public.versalo_open_file(p_file_id uuid, p_count int) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v constant public.versalo_files := app.versalo_coming_file(p_file_id);
  v_count int;
begin
  select count(*) into v_count from public.versalo_segments where translation_id in (select id from public.versalo_translations where file_id = v.id);
  if v_count < p_count then raise exception 'Some of the texts didn’t arrive. Add the file again.' using errcode = 'PT409'; end if;
  perform app.versalo_count(array(select id from public.versalo_translations where file_id = v.id));
  update public.versalo_translations set is_open = true where file_id = v.id;
  update public.versalo_files set status = 'ready', segment_count = v_count where id = v.id;
  update public.versalo_projects set status = 'in_progress' where id = v.project_id and status = 'draft';
  perform app.happened(p, 'file_added', p_details => jsonb_build_object('message', v.original_name)) from public.versalo_projects p where id = v.project_id;
  return v_count;
end $$;

select app.offer('public.versalo_open_file(uuid,integer)', 'authenticated');

create or replace function app.versalo_count(p_ids uuid[]) returns void language sql security definer set search_path = '' as $$
  update public.versalo_translations t set last_number = c.last_number,
    untranslated = c.untranslated, draft = c.draft, translated = c.translated, confirmed = c.confirmed, locked = c.locked,
    untranslated_words = c.untranslated_words, draft_words = c.draft_words, translated_words = c.translated_words,
    confirmed_words = c.confirmed_words, locked_words = c.locked_words
  from (
    select translation_id, max(segment_number) as last_number,
      count(*) filter (where status = 'untranslated') as untranslated, count(*) filter (where status = 'draft') as draft,
      count(*) filter (where status = 'translated') as translated, count(*) filter (where status = 'confirmed') as confirmed,
      count(*) filter (where status = 'locked') as locked,
      coalesce(sum(word_count) filter (where status = 'untranslated'), 0) as untranslated_words,
      coalesce(sum(word_count) filter (where status = 'draft'), 0) as draft_words,
      coalesce(sum(word_count) filter (where status = 'translated'), 0) as translated_words,
      coalesce(sum(word_count) filter (where status = 'confirmed'), 0) as confirmed_words,
      coalesce(sum(word_count) filter (where status = 'locked'), 0) as locked_words
    from public.versalo_segments where translation_id = any (p_ids) group by translation_id
  ) c where c.translation_id = t.id
$$;

create or replace function public.versalo_remove_file(p_file_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.versalo_files set status = 'removed' where id = p_file_id and workspace_id = any (app.my_workspaces('editor')) and status <> 'removed';
  if not found then raise exception 'You may not delete this file, or it is gone already.' using errcode = '42501'; end if;
  update public.versalo_translations set is_open = false where file_id = p_file_id;
  perform public.schedule_work('versalo-clear');
end $$;

select app.offer('public.versalo_remove_file(uuid)', 'authenticated');

create or replace function public.versalo_remove_project(p_project_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.versalo_projects set removed_at = now()
  where id = p_project_id and workspace_id = any (app.my_workspaces('editor')) and removed_at is null;
  if not found then raise exception 'You may not delete this project, or it is gone already.' using errcode = '42501'; end if;
  update public.versalo_files set status = 'removed' where project_id = p_project_id;
  update public.versalo_translations set is_open = false where project_id = p_project_id;
  perform public.schedule_work('versalo-clear');
end $$;

select app.offer('public.versalo_remove_project(uuid)', 'authenticated');

create or replace function public.versalo_clear() returns jsonb language plpgsql security definer set search_path = '' as $$
declare
  v_file public.versalo_files;
  v_count int;
begin
  select * into v_file from public.versalo_files
  where status = 'removed' or status = 'importing' and created_at < now() - interval '1 day' order by created_at limit 1;
  if v_file.id is null then
    delete from public.versalo_projects where removed_at is not null and id not in (select project_id from public.versalo_files);
    return '{"paths": [], "is_done": true}';
  end if;
  update public.versalo_files set status = 'removed' where id = v_file.id and status = 'importing';
  perform set_config('app.is_staging', 'on', true);
  delete from public.versalo_segments where id in (
    select id from public.versalo_segments where translation_id in (select id from public.versalo_translations where file_id = v_file.id) limit 5000);
  get diagnostics v_count = row_count;
  if v_count = 5000 then return '{"paths": [], "is_done": false}'; end if;
  delete from public.versalo_files where id = v_file.id;
  return jsonb_build_object('paths', jsonb_build_array(v_file.workspace_id || '/versalo/' || v_file.storage_path), 'is_done', false);
end $$;

select app.offer('public.versalo_clear()', 'service_role');

create or replace function app.versalo_plan_clearing() returns void language sql security definer set search_path = '' as $$
  select public.schedule_work('versalo-daily', '{}', date_trunc('day', now()) + interval '1 day 3 hours 20 minutes', 'clearing ' || date_trunc('day', now()))
$$;

create or replace function app.versalo_tell_of_project() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then perform app.happened(new, 'created');
  elsif new.removed_at is not null then perform app.happened(new, 'deleted');
  else perform app.happened(new, 'changed', p_details => app.changes(old, new, 'name', 'status', 'deadline'));
  end if;
  return null;
end $$;

create or replace function app.versalo_words(p_text text) returns text[] language sql immutable parallel safe set search_path = '' as $$
  select array(
    select w from regexp_split_to_table(regexp_replace(lower(left(p_text, 1000)), '([\u0e00-\u0e7f\u3040-\u9fff\uac00-\ud7af])', ' \1 ', 'g'), '[^[:alnum:]]+') w
    where w <> '')
$$;

create or replace function app.versalo_neighbours(p_workspace_id uuid, p_from text, p_to text, p_text text) returns int[]
language sql immutable parallel safe set search_path = '' as $$
  select coalesce(array_agg(distinct mark), '{}') from (
    select hashtext(concat_ws(' ', p_workspace_id, p_from, p_to, left(a, 4), left(b, 4))) as mark
    from (select w as a, lead(w, 1, '$') over (order by n) as b from unnest(array['^'] || app.versalo_words(p_text)) with ordinality o (w, n)) p
    order by length(a) + length(b) desc, a, b limit 8
  ) m
$$;

create or replace function app.versalo_mark_memory() returns trigger language plpgsql set search_path = '' as $$
begin
  new.neighbours := app.versalo_neighbours(new.workspace_id, new.source_language, new.target_language, new.source_text);
  return new;
end $$;

create or replace function public.versalo_find_matches(p_workspace_id uuid, p_from text, p_to text, p_text text) returns jsonb
language plpgsql stable security definer set search_path = '' set enable_seqscan = off as $$
declare v_sought constant int[] := app.versalo_neighbours(p_workspace_id, p_from, p_to, p_text);
begin
  if not p_workspace_id = any (app.my_workspaces()) then raise exception 'You’re not a member of this workspace.' using errcode = '42501'; end if;
  return (
    -- By the marks alone: an index of workspaces would lead through the whole memory.
    with near as materialized (select * from public.versalo_translation_memory where neighbours && v_sought)
    select coalesce(jsonb_agg(to_jsonb(m) - 'neighbours' - 'shared' order by m.shared desc, m.id), '[]') from (
      select m.*, s.shared::float / greatest(cardinality(m.neighbours), cardinality(v_sought)) as shared
      from near m cross join lateral (select count(*) as shared from unnest(m.neighbours) n where n = any (v_sought)) s
      where m.workspace_id = p_workspace_id and m.source_language = p_from and m.target_language = p_to
        and length(m.source_text) between length(p_text) / 3 and length(p_text) * 3 + 10
      order by shared desc, m.usage_count desc, m.id limit 40
    ) m);
end $$;

select app.offer('public.versalo_find_matches(uuid,text,text,text)', 'authenticated');

create or replace function public.versalo_import_memory(p_workspace_id uuid, p_from text, p_to text, p_pairs jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  if not p_workspace_id = any (app.my_workspaces('editor')) then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  if jsonb_array_length(app.list(p_pairs)) > 5000 then raise exception 'At most 5,000 pairs can be added at once.' using errcode = 'PT413'; end if;
  insert into public.versalo_translation_memory (workspace_id, source_language, target_language, source_text, target_text, quality_score, created_by)
  select distinct on (source, target) p_workspace_id, p_from, p_to, source, target, coalesce(quality, 80), auth.uid()
  from jsonb_to_recordset(p_pairs) r (source text, target text, quality int)
  where trim(source) <> '' and trim(target) <> '' and length(source) <= 10000 and length(target) <= 20000
  on conflict do nothing;
  get diagnostics v_count = row_count;
  perform app.versalo_note_day(p_workspace_id, auth.uid(), 0, 0, v_count);
  return v_count;
end $$;

select app.offer('public.versalo_import_memory(uuid,text,text,jsonb)', 'authenticated');

create or replace function public.versalo_use_match(p_id uuid) returns void language sql security definer set search_path = '' as $$
  update public.versalo_translation_memory set usage_count = usage_count + 1 where id = p_id and workspace_id = any (app.my_workspaces('editor'))
$$;

select app.offer('public.versalo_use_match(uuid)', 'authenticated');

create or replace function public.versalo_concordance(p_workspace_id uuid, p_term text, p_in text, p_from text default null, p_to text default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare v_pattern constant text := '%' || regexp_replace(trim(p_term), '([\\%_])', '\\\1', 'g') || '%';
begin
  if not p_workspace_id = any (app.my_workspaces()) then raise exception 'You’re not a member of this workspace.' using errcode = '42501'; end if;
  if trim(p_term) = '' then return '[]'; end if;
  if p_in = 'segments' then
    return (
      select coalesce(jsonb_agg(to_jsonb(r)), '[]') from (
        select s.id, 'segment' as source, s.source_text, s.target_text, f.source_language, t.language as target_language, p.name as project_name,
          f.original_name as file_name, s.status, s.created_at, t.id as translation_id
        from public.versalo_translations t join public.versalo_segments s on s.translation_id = t.id
        join public.versalo_files f on f.id = t.file_id join public.versalo_projects p on p.id = t.project_id
        where t.workspace_id = p_workspace_id and t.is_open and t.language = coalesce(p_to, t.language) and f.source_language = coalesce(p_from, f.source_language)
          and (s.source_text ilike v_pattern or s.target_text ilike v_pattern)
        limit 200
      ) r);
  end if;
  return (
    select coalesce(jsonb_agg(to_jsonb(r)), '[]') from (
      select m.id, 'tm' as source, m.source_text, m.target_text, m.source_language, m.target_language, p.name as project_name,
        m.quality_score, m.usage_count, m.created_at
      from public.versalo_translation_memory m left join public.versalo_projects p on p.id = m.project_id
      where m.workspace_id = p_workspace_id and m.source_language = coalesce(p_from, m.source_language) and m.target_language = coalesce(p_to, m.target_language)
        and (m.source_text ilike v_pattern or m.target_text ilike v_pattern)
      order by m.usage_count desc limit 200
    ) r);
end $$;

select app.offer('public.versalo_concordance(uuid,text,text,text,text)', 'authenticated');

create or replace function public.versalo_read_segments(p_translation_id uuid, p_after int default 0, p_until int default 5000, p_ids uuid[] default null)
returns jsonb language plpgsql stable security definer set search_path = '' as $$
begin
  if not exists (select from public.versalo_translations where id = p_translation_id and is_open and workspace_id = any (app.my_workspaces())) then
    raise exception 'This isn''t shared with you any more, or it no longer exists.' using errcode = '42501';
  elsif p_until - p_after > 5000 or cardinality(p_ids) > 5000 then
    raise exception 'At most 5,000 segments can be read at once.' using errcode = 'PT413';
  end if;
  return (
    select coalesce(jsonb_agg(jsonb_build_array(id, segment_number, plural_form, source_text, target_text, status, match_percent, notes,
      context_before, context_after, tags, word_count, char_count, review_status, revision_type, created_at, updated_at)), '[]')
    from public.versalo_segments
    where translation_id = p_translation_id and case when p_ids is null then segment_number > p_after and segment_number <= p_until else id = any (p_ids) end);
end $$;

select app.offer('public.versalo_read_segments(uuid,integer,integer,uuid[])', 'authenticated');

create or replace function app.versalo_guard_segment() returns trigger language plpgsql set search_path = '' as $$
begin
  if old.target_text = new.target_text then return new; end if;
  if old.status = 'locked' then raise exception 'This segment is locked. Unlock it first.' using errcode = 'PT409'; end if;
  if old.status = 'confirmed' and new.status = 'confirmed' then new.status := 'translated'; end if;
  new.review_status := null;
  return new;
end $$;

create or replace function app.versalo_follow_segments() returns trigger
language plpgsql security definer set search_path = '' as $$
declare
  v_user constant uuid := auth.uid();
  v_is_undo constant boolean := current_setting('app.is_undo', true) = 'true';
begin
  if not exists (select from changed_rows n join former_rows o using (id) where (o.target_text, o.status) <> (n.target_text, n.status)) then
    return null;
  end if;

  update public.versalo_translations t set
    untranslated = t.untranslated + d.untranslated, draft = t.draft + d.draft, translated = t.translated + d.translated,
    confirmed = t.confirmed + d.confirmed, locked = t.locked + d.locked,
    untranslated_words = t.untranslated_words + d.untranslated_words, draft_words = t.draft_words + d.draft_words,
    translated_words = t.translated_words + d.translated_words, confirmed_words = t.confirmed_words + d.confirmed_words,
    locked_words = t.locked_words + d.locked_words
  from (
    select translation_id,
      coalesce(sum(n) filter (where status = 'untranslated'), 0) as untranslated, coalesce(sum(n) filter (where status = 'draft'), 0) as draft,
      coalesce(sum(n) filter (where status = 'translated'), 0) as translated, coalesce(sum(n) filter (where status = 'confirmed'), 0) as confirmed,
      coalesce(sum(n) filter (where status = 'locked'), 0) as locked,
      coalesce(sum(n * words) filter (where status = 'untranslated'), 0) as untranslated_words,
      coalesce(sum(n * words) filter (where status = 'draft'), 0) as draft_words,
      coalesce(sum(n * words) filter (where status = 'translated'), 0) as translated_words,
      coalesce(sum(n * words) filter (where status = 'confirmed'), 0) as confirmed_words,
      coalesce(sum(n * words) filter (where status = 'locked'), 0) as locked_words
    from (
      select n.translation_id, s.status, s.n, n.word_count as words from changed_rows n join former_rows o using (id)
      cross join lateral (values (n.status, 1), (o.status, -1)) s (status, n)
      where n.status <> o.status
    ) r group by translation_id
  ) d where d.translation_id = t.id;

  -- Somebody who goes on writing adds to what they began.
  with changed as (
    select n.id, n.target_text, n.status, n.revision_type, o.target_text as former_text, o.status as former_status, t.project_id, r.id as last_id
    from changed_rows n join former_rows o using (id) join public.versalo_translations t on t.id = n.translation_id
    left join lateral (
      select * from public.versalo_segment_revisions r where r.segment_id = n.id order by r.created_at desc, r.id limit 1
    ) r on not v_is_undo and r.created_by = v_user and r.new_text = o.target_text and (n.target_text = o.target_text
      or r.revision_type = 'edit' and n.revision_type = 'edit' and o.status not in ('confirmed', 'locked') and r.created_at > now() - interval '10 minutes')
    where (o.target_text, o.status) <> (n.target_text, n.status)
  ), added_to as (
    update public.versalo_segment_revisions r set new_text = c.target_text, new_status = c.status from changed c where r.id = c.last_id
  )
  insert into public.versalo_segment_revisions (segment_id, project_id, previous_text, new_text, previous_status, new_status, revision_type, created_by)
  select id, project_id, former_text, target_text, former_status, status, case when v_is_undo then 'revert' else revision_type end, v_user
  from changed where last_id is null and former_text <> target_text;

  perform app.versalo_note_day(t.workspace_id, v_user, count(*) filter (where n.status = 'confirmed' and o.status <> 'confirmed'),
    count(*) filter (where n.status in ('translated', 'confirmed') and o.status in ('untranslated', 'draft')), 0)
  from changed_rows n join former_rows o using (id) join public.versalo_translations t on t.id = n.translation_id
  where n.status <> o.status group by t.workspace_id;

  perform app.versalo_remember(array(
    select n.id from changed_rows n join former_rows o using (id) where n.status = 'confirmed' and o.status not in ('confirmed', 'locked')));
  return null;
end $$;

create or replace function app.versalo_note_day(p_workspace_id uuid, p_user_id uuid, p_confirmed bigint, p_translated bigint, p_tm_added bigint)
returns void language sql security definer set search_path = '' as $$
  insert into public.versalo_daily_figures as f (workspace_id, day, user_id, confirmed, translated, tm_added)
  select p_workspace_id, app.workspace_day(p_workspace_id), p_user_id, p_confirmed, p_translated, p_tm_added
  where p_confirmed + p_translated + p_tm_added > 0
  on conflict (workspace_id, day, user_id) do update
  set confirmed = f.confirmed + excluded.confirmed, translated = f.translated + excluded.translated, tm_added = f.tm_added + excluded.tm_added
$$;

create or replace function app.versalo_remember(p_ids uuid[]) returns void
language plpgsql security definer set search_path = '' as $$
declare
  v record;
  v_count bigint;
  v_former uuid[];
begin
  if cardinality(p_ids) = 0 then return; end if;
  for v in
    select t.workspace_id, t.project_id, f.source_language, t.language, array_agg(s.id) as ids
    from public.versalo_segments s join public.versalo_translations t on t.id = s.translation_id join public.versalo_files f on f.id = t.file_id
    where s.id = any (p_ids) and trim(s.source_text) <> '' and trim(s.target_text) <> '' and length(s.source_text) <= 10000 and length(s.target_text) <= 20000
    group by t.workspace_id, t.project_id, f.source_language, t.language
  loop
    insert into public.versalo_translation_memory as m
      (workspace_id, source_language, target_language, source_text, target_text, quality_score, project_id, created_by)
    select v.workspace_id, v.source_language, v.language, source_text, target_text, 100, v.project_id, auth.uid()
    from public.versalo_segments where id = any (v.ids) group by source_text, target_text
    on conflict (workspace_id, source_language, target_language, md5(source_text), md5(target_text)) do update
    set quality_score = 100, usage_count = m.usage_count + 1;
    get diagnostics v_count = row_count;
    perform app.versalo_note_day(v.workspace_id, auth.uid(), 0, 0, v_count);

    with now_meant as (
      select s.id as segment_id, m.id as memory_id from public.versalo_segments s join public.versalo_translation_memory m
        on m.workspace_id = v.workspace_id and m.source_language = v.source_language and m.target_language = v.language
        and md5(m.source_text) = md5(s.source_text) and md5(m.target_text) = md5(s.target_text)
      where s.id = any (v.ids)
    ), former as (
      select r.memory_id from app.versalo_remembered r join now_meant n using (segment_id) where r.memory_id <> n.memory_id
    ), kept as (
      insert into app.versalo_remembered as r (segment_id, memory_id) select segment_id, memory_id from now_meant
      on conflict (segment_id) do update set memory_id = excluded.memory_id where r.memory_id <> excluded.memory_id
    )
    select array_agg(memory_id) into v_former from former;
    delete from public.versalo_translation_memory m
    where id = any (v_former) and not exists (select from app.versalo_remembered r where r.memory_id = m.id);
  end loop;
end $$;

create or replace function public.versalo_review(p_segment_id uuid, p_text text, p_verdict text, p_comment text default '') returns void
language plpgsql security definer set search_path = '' as $$
declare v record;
begin
  select s.id, s.target_text, s.translation_id, t.project_id into v from public.versalo_segments s join public.versalo_translations t on t.id = s.translation_id
  where s.id = p_segment_id and t.is_open and t.workspace_id = any (app.my_workspaces('editor')) for update of s;
  if v.id is null then raise exception 'You may not review this, or it is gone.' using errcode = '42501'; end if;
  if v.target_text <> p_text then
    raise exception 'The translation was changed a moment ago. Read it again before you decide.' using errcode = 'PT409';
  end if;
  update public.versalo_segments set review_status = nullif(p_verdict, '') where id = v.id;
  if p_verdict <> '' then
    insert into public.versalo_segment_comments (segment_id, translation_id, project_id, author_id, comment_text, comment_type, about_text)
    values (v.id, v.translation_id, v.project_id, auth.uid(),
      coalesce(nullif(trim(p_comment), ''), case p_verdict when 'approved' then 'Approved' when 'rejected' then 'Rejected' else 'Changes requested' end),
      case p_verdict when 'approved' then 'review_approve' when 'rejected' then 'review_reject' else 'review_request_change' end, left(p_text, 200000));
  end if;
end $$;

select app.offer('public.versalo_review(uuid,text,text,text)', 'authenticated');

create or replace function app.versalo_place_comment() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  select t.id, t.project_id into new.translation_id, new.project_id
  from public.versalo_segments s join public.versalo_translations t on t.id = s.translation_id where s.id = new.segment_id;
  if new.parent_id is not null and not exists (
    select from public.versalo_segment_comments where id = new.parent_id and segment_id = new.segment_id and parent_id is null) then
    raise exception 'The comment that this answers is gone.' using errcode = 'PT409';
  end if;
  return new;
end $$;

create or replace function public.versalo_start_machine(p_translation_id uuid) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_total int;
  v_id uuid;
begin
  select untranslated into v_total from public.versalo_translations
  where id = p_translation_id and is_open and workspace_id = any (app.my_workspaces('editor'));
  if v_total is null then raise exception 'You may not translate this, or it is gone.' using errcode = '42501'; end if;
  if exists (select from public.versalo_machine_runs where translation_id = p_translation_id and status = 'running') then
    raise exception 'This file is being translated already.' using errcode = 'PT409';
  end if;
  insert into public.versalo_machine_runs (translation_id, total, created_by) values (p_translation_id, v_total, auth.uid()) returning id into v_id;
  perform public.schedule_work('versalo-machine', jsonb_build_object('run_id', v_id, 'lane', v_id));
  return v_id;
end $$;

select app.offer('public.versalo_start_machine(uuid)', 'authenticated');

create or replace function public.versalo_stop_machine(p_run_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.versalo_machine_runs set status = 'stopped' where id = p_run_id and status = 'running' and translation_id in (
    select id from public.versalo_translations where workspace_id = any (app.my_workspaces('editor')));
end $$;

select app.offer('public.versalo_stop_machine(uuid)', 'authenticated');

create or replace function public.versalo_next_for_machine(p_run_id uuid) returns jsonb
language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('workspace_id', t.workspace_id, 'project_id', t.project_id, 'user_id', r.created_by, 'from', f.source_language, 'to', t.language,
    'segments', coalesce((
      select jsonb_agg(jsonb_build_object('id', id, 'number', segment_number, 'form', plural_form, 'source', source_text) order by segment_number, plural_form)
      from unnest(n.segments)), '[]'),
    'terms', coalesce((
      select jsonb_agg(distinct jsonb_build_object('source', source_term, 'target', target_term))
      from app.versalo_terms_in(t.workspace_id, f.source_language, t.language, (select string_agg(source_text, ' ') from unnest(n.segments)))
      where not is_forbidden and target_term <> ''), '[]'))
  from public.versalo_machine_runs r join public.versalo_translations t on t.id = r.translation_id join public.versalo_files f on f.id = t.file_id
  cross join lateral (select array(
    select s from public.versalo_segments s where translation_id = t.id and status = 'untranslated' and target_text = ''
      and (segment_number, plural_form) > (r.last_number, r.last_form) order by segment_number, plural_form limit 20) as segments) n
  where r.id = p_run_id and r.status = 'running' and t.is_open
$$;

select app.offer('public.versalo_next_for_machine(uuid)', 'service_role');

create or replace function public.versalo_keep_machine(p_run_id uuid, p_texts jsonb, p_number int, p_form int, p_left_out int) returns void
language plpgsql security definer set search_path = '' as $$
begin
  update public.versalo_segments s set target_text = x.text, status = 'draft', revision_type = 'mt', match_percent = 0
  from jsonb_to_recordset(p_texts) x (id uuid, text text)
  where s.id = x.id and s.target_text = '' and s.status = 'untranslated'
    and s.translation_id = (select translation_id from public.versalo_machine_runs where id = p_run_id);
  update public.versalo_machine_runs set done = done + jsonb_array_length(p_texts), left_out = left_out + p_left_out, last_number = p_number, last_form = p_form
  where id = p_run_id;
end $$;

select app.offer('public.versalo_keep_machine(uuid,jsonb,integer,integer,integer)', 'service_role');

create or replace function public.versalo_end_machine(p_run_id uuid, p_failure text default null) returns void
language sql security definer set search_path = '' as $$
  update public.versalo_machine_runs set status = case when p_failure is null then 'done' else 'failed' end, failure = left(p_failure, 1000)
  where id = p_run_id and status = 'running'
$$;

select app.offer('public.versalo_end_machine(uuid,text)', 'service_role');

create or replace function app.versalo_terms_in(p_workspace_id uuid, p_from text, p_to text, p_text text)
returns setof public.versalo_glossary_terms language sql stable security definer set search_path = '' as $$
  select t.* from public.versalo_glossary_terms t
  where t.workspace_id = p_workspace_id and t.source_language = p_from and t.target_language = p_to
    and left(lower(t.source_term), 5) = any (array(
      select distinct substr(lower(left(p_text, 2000)), place, length) from generate_series(1, least(length(p_text), 2000)) place cross join generate_series(1, 5) length))
    and position(lower(t.source_term) in lower(p_text)) > 0
  limit 200
$$;

create or replace function public.versalo_find_terms(p_workspace_id uuid, p_from text, p_to text, p_text text)
returns setof public.versalo_glossary_terms language plpgsql stable security definer set search_path = '' as $$
begin
  if not p_workspace_id = any (app.my_workspaces()) then raise exception 'You’re not a member of this workspace.' using errcode = '42501'; end if;
  return query select * from app.versalo_terms_in(p_workspace_id, p_from, p_to, p_text);
end $$;

select app.offer('public.versalo_find_terms(uuid,text,text,text)', 'authenticated');

create or replace function public.versalo_import_terms(p_workspace_id uuid, p_terms jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare v_count int;
begin
  if not p_workspace_id = any (app.my_workspaces('editor')) then raise exception 'Only editors of this workspace can do that.' using errcode = '42501'; end if;
  if jsonb_array_length(app.list(p_terms)) > 5000 then raise exception 'At most 5,000 terms can be added at once.' using errcode = 'PT413'; end if;
  with stored as (
    insert into public.versalo_glossary_terms as g (workspace_id, source_term, target_term, source_language, target_language, definition, part_of_speech,
      category, is_forbidden, created_by)
    select distinct on (source_language, target_language, source_term, target_term, category) p_workspace_id, source_term, target_term, source_language,
      target_language, definition, part_of_speech, category, coalesce(is_forbidden, false), auth.uid()
    from jsonb_populate_recordset(null::public.versalo_glossary_terms, p_terms)
    on conflict (workspace_id, source_language, target_language, source_term, target_term, category) do update
    set definition = coalesce(excluded.definition, g.definition), part_of_speech = coalesce(excluded.part_of_speech, g.part_of_speech),
      is_forbidden = excluded.is_forbidden
    returning xmax = 0 as is_new
  )
  select count(*) filter (where is_new) into v_count from stored;
  return v_count;
end $$;

select app.offer('public.versalo_import_terms(uuid,jsonb)', 'authenticated');
set check_function_bodies = on;
-- End of the functions.

select app.protect_by('public.versalo_projects', 'removed_at is null and workspace_id = any ((select app.my_workspaces())::uuid[])',
  'removed_at is null and workspace_id = any ((select app.my_workspaces(''editor''))::uuid[])'), app.keep_in_workspace('public.versalo_projects');
revoke insert, update, delete on public.versalo_projects from authenticated;
grant insert (id, workspace_id, name, description, source_language, target_languages, deadline, status, created_by),
  update (name, description, source_language, target_languages, deadline, status) on public.versalo_projects to authenticated;
select app.touches('public.versalo_projects');
select app.protect_workspace('public.versalo_project_templates'), app.protect_workspace('public.versalo_glossary_terms'),
  app.protect_workspace('public.versalo_qa_rules'), app.protect_workspace('public.versalo_settings');
select app.touches('public.versalo_glossary_terms');

-- Files and what hangs on them come and go by the functions for it.
select app.protect_by('public.versalo_files', 'status = ''ready'' and workspace_id = any ((select app.my_workspaces())::uuid[])', 'false'),
  app.protect_by('public.versalo_translations', 'is_open and workspace_id = any ((select app.my_workspaces())::uuid[])', 'false');
select app.only_read('public.versalo_files'), app.only_read('public.versalo_translations');

select app.protect_by('public.versalo_segments', 'translation_id in (select id from public.versalo_translations)',
  $$translation_id in (select id from public.versalo_translations where workspace_id = any ((select app.my_workspaces('editor'))::uuid[]))$$);
revoke insert, update, delete on public.versalo_segments from authenticated;
grant update (target_text, status, match_percent, notes, revision_type) on public.versalo_segments to authenticated;
select app.touches('public.versalo_segments');
create trigger guard before update on public.versalo_segments for each row execute function app.versalo_guard_segment();
create trigger follow after update on public.versalo_segments referencing old table as former_rows new table as changed_rows
  for each statement execute function app.versalo_follow_segments();
select app.keep_list('public.versalo_segments', 'translation_id');

select app.protect_by('public.versalo_segment_revisions', 'project_id in (select id from public.versalo_projects)', 'false'),
  app.only_read('public.versalo_segment_revisions');

select app.lock_table('public.versalo_segment_comments');
create policy read on public.versalo_segment_comments for select to authenticated using (translation_id in (select id from public.versalo_translations));
create policy add on public.versalo_segment_comments for insert to authenticated with check (author_id = (select auth.uid()) and translation_id in (
  select id from public.versalo_translations where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])));
create policy settle on public.versalo_segment_comments for update to authenticated using (translation_id in (
  select id from public.versalo_translations where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])));
create policy remove on public.versalo_segment_comments for delete to authenticated using (translation_id in (
  select id from public.versalo_translations where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])
    and (author_id = (select auth.uid()) or workspace_id = any ((select app.my_workspaces('admin'))::uuid[]))));
revoke insert, update on public.versalo_segment_comments from authenticated;
grant insert (id, segment_id, parent_id, comment_text, author_id), update (resolved) on public.versalo_segment_comments to authenticated;
create trigger a_place before insert on public.versalo_segment_comments for each row execute function app.versalo_place_comment();
select app.touches('public.versalo_segment_comments');

select app.protect_by('public.versalo_exports', 'translation_id in (select id from public.versalo_translations)',
  $$translation_id in (select id from public.versalo_translations where workspace_id = any ((select app.my_workspaces('editor'))::uuid[]))$$);
revoke update, delete on public.versalo_exports from authenticated;
select app.protect_by('public.versalo_machine_runs', 'translation_id in (select id from public.versalo_translations)', 'false'),
  app.only_read('public.versalo_machine_runs');
select app.protect_workspace('public.versalo_daily_figures'), app.only_read('public.versalo_daily_figures');
select app.protect_personal('public.versalo_user_settings');

create trigger mark before insert or update of source_text, source_language, target_language on public.versalo_translation_memory
  for each row execute function app.versalo_mark_memory();
update public.versalo_translation_memory set neighbours = app.versalo_neighbours(workspace_id, source_language, target_language, source_text);

select app.open_folder('versalo', 'app.versalo_may_use_files');
select app.open_channels('versalo-presence-', 'public.versalo_translations');
select app.repeat_work('versalo-daily', 'app.versalo_plan_clearing');
select app.versalo_plan_clearing();

select app.keep_history('public.versalo_projects', 'versalo', 'project', 'name', 'projects/{id}');
create trigger tell after insert or update of name, status, deadline, removed_at on public.versalo_projects
  for each row execute function app.versalo_tell_of_project();
select app.announce('public.versalo_projects', 'public.versalo_project_templates', 'public.versalo_files', 'public.versalo_translations',
  'public.versalo_segment_comments', 'public.versalo_glossary_terms', 'public.versalo_translation_memory', 'public.versalo_qa_rules',
  'public.versalo_settings', 'public.versalo_machine_runs', 'public.versalo_exports');
