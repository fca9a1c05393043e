-- Templates: their texts and versions, the fields and clauses that stand in them, and the documents made of them. And what was
-- translated once, for every app that translates.

create table public.patternly_templates (
  id uuid primary key default gen_random_uuid(),
  -- Standard ones belong to no workspace, and everybody reads them.
  workspace_id uuid references public.workspaces (id) on delete cascade,
  slug text not null default '' check (length(slug) <= 200),
  title text not null check (trim(title) <> '' and length(title) <= 300),
  description text check (length(description) <= 5000),
  summary text check (length(summary) <= 1000),
  category_id text check (length(category_id) <= 60),
  jurisdiction_codes text[] not null default '{}' check (cardinality(jurisdiction_codes) <= 50),
  languages text[] not null default '{en}' check (cardinality(languages) <= 50),
  primary_language text not null default 'en' check (primary_language ~ '^[A-Za-z-]{2,20}$'),
  body_tiptap jsonb not null default '{"type": "doc", "content": []}'
    check (jsonb_typeof(body_tiptap) = 'object' and length(body_tiptap::text) <= 1000000),
  -- Counts the changes of the text, and who made them.
  revision int not null default 1,
  writers uuid[] not null default '{}',
  -- What stands in the text: the keys of its fields, and the clauses that sections came from.
  variables_schema jsonb not null default '{"keys": []}',
  clause_refs uuid[] not null default '{}',
  output_formats text[] not null default '{pdf,docx}' check (output_formats <@ '{pdf,docx,html}' and output_formats <> '{}'),
  signature_required boolean not null default false,
  signature_party_keys text[] not null default '{}' check (cardinality(signature_party_keys) <= 20),
  -- What is made of it tells what somebody earns.
  is_personal boolean not null default false,
  tags text[] not null default '{}' check (cardinality(tags) <= 100),
  cover_image_url text check (cover_image_url ~ '^https://\S+$' and length(cover_image_url) <= 2000),
  estimated_minutes int check (estimated_minutes between 1 and 10000),
  difficulty text not null default 'standard' check (difficulty in ('simple', 'standard', 'advanced')),
  is_standard boolean not null generated always as (workspace_id is null) stored,
  is_published boolean not null default false,
  is_approved boolean not null default false,
  approved_by uuid references auth.users (id) on delete set null,
  approved_at timestamptz,
  version int not null default 1,
  parent_template_id uuid references public.patternly_templates (id) on delete set null,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now(),
  unique (id, workspace_id)
);
create index on public.patternly_templates (workspace_id, updated_at desc, id);
create index on public.patternly_templates (parent_template_id) where parent_template_id is not null;
create index on public.patternly_templates (created_by) where created_by is not null;
create index on public.patternly_templates (approved_by) where approved_by is not null;

create table public.patternly_template_versions (
  id uuid primary key default gen_random_uuid(),
  template_id uuid not null,
  workspace_id uuid not null,
  version int not null,
  revision int not null,
  title text not null,
  body_tiptap jsonb not null,
  variables_schema jsonb not null,
  clause_refs uuid[] not null,
  -- Fields that the workspace had added, as they were: whoever installs this version gets these.
  variables jsonb not null default '[]',
  changelog text check (length(changelog) <= 5000),
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (template_id, version),
  foreign key (template_id, workspace_id) references public.patternly_templates (id, workspace_id) on delete cascade
);
create index on public.patternly_template_versions (workspace_id, created_at desc, id);
create index on public.patternly_template_versions (created_by) where created_by is not null;

-- Fields that a workspace adds to those that the product knows, and those that a template brings along.
create table public.patternly_variables_registry (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  template_id uuid,
  key text not null check (key ~ '^[A-Za-z0-9_-]{1,80}$'),
  label text not null check (trim(label) <> '' and length(label) <= 200),
  description text check (length(description) <= 1000),
  variable_type text not null default 'string' check (variable_type in
    ('string', 'text', 'address', 'email', 'url', 'number', 'percent', 'currency', 'date', 'enum', 'boolean', 'duration', 'party')),
  validation jsonb check (jsonb_typeof(validation) = 'object' and length(validation::text) <= 2000),
  default_value jsonb check (length(default_value::text) <= 5000),
  enum_options jsonb check (jsonb_typeof(enum_options) = 'array' and length(enum_options::text) <= 20000),
  category text not null default 'Own' check (length(category) <= 100),
  is_active boolean not null default true,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique nulls not distinct (workspace_id, template_id, key),
  foreign key (template_id, workspace_id) references public.patternly_templates (id, workspace_id) on delete cascade
);
create index on public.patternly_variables_registry (template_id) where template_id is not null;
create index on public.patternly_variables_registry (created_by) where created_by is not null;

create table public.patternly_clauses (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid references public.workspaces (id) on delete cascade,
  slug text not null default '' check (length(slug) <= 200),
  title text not null check (trim(title) <> '' and length(title) <= 300),
  description text check (length(description) <= 2000),
  category_id text check (length(category_id) <= 60),
  jurisdiction_codes text[] not null default '{}' check (cardinality(jurisdiction_codes) <= 50),
  language text not null default 'en' check (language ~ '^[A-Za-z-]{2,20}$'),
  body_tiptap jsonb check (jsonb_typeof(body_tiptap) = 'object' and length(body_tiptap::text) <= 200000),
  body_text text not null default '' check (length(body_text) <= 100000),
  variables_used text[] not null default '{}',
  tags text[] not null default '{}' check (cardinality(tags) <= 100),
  risk_level text not null default 'low' check (risk_level in ('low', 'medium', 'high')),
  is_standard boolean not null generated always as (workspace_id is null) stored,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  updated_at timestamptz not null default now()
);
create index on public.patternly_clauses (workspace_id, title, id);
create index on public.patternly_clauses (created_by) where created_by is not null;

-- A text with its fields filled in from each row of a list. All of it is stored before the first document is made.
create table public.patternly_bulk_runs (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  template_id uuid references public.patternly_templates (id) on delete set null,
  template_version int not null,
  template_title text not null,
  source_filename text check (length(source_filename) <= 500),
  output_format text not null check (output_format in ('pdf', 'docx', 'html')),
  language text not null,
  jurisdiction_codes text[] not null default '{}',
  column_mapping jsonb not null default '{}' check (length(column_mapping::text) <= 100000),
  -- The text, its own fields and how numbers and days are written.
  body_tiptap jsonb not null,
  variables jsonb not null,
  notation jsonb not null default '{}' check (length(notation::text) <= 2000),
  is_personal boolean not null,
  total_rows int not null,
  succeeded_rows int not null default 0,
  failed_rows int not null default 0,
  status text not null default 'running' check (status in ('running', 'completed', 'failed', 'cancelled')),
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  started_at timestamptz not null default now(),
  finished_at timestamptz,
  unique (id, workspace_id)
);
create index on public.patternly_bulk_runs (workspace_id, created_at desc, id);
create index on public.patternly_bulk_runs (template_id) where template_id is not null;
create index on public.patternly_bulk_runs (created_by) where created_by is not null;

create table public.patternly_generated_documents (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  template_id uuid references public.patternly_templates (id) on delete set null,
  template_version int,
  template_title text not null default '',
  title text not null check (trim(title) <> '' and length(title) <= 500),
  language text not null default 'en',
  jurisdiction_codes text[] not null default '{}',
  -- With its values in it. Whoever downloads it writes the file from this, as it stands.
  body_tiptap jsonb not null,
  body_text text not null default '',
  context_values jsonb not null default '{}',
  output_format text not null check (output_format in ('pdf', 'docx', 'html')),
  status text not null default 'generated',
  is_personal boolean not null default false,
  signature_required boolean not null default false,
  signature_parties jsonb not null default '[]',
  bulk_run_id uuid references public.patternly_bulk_runs (id) on delete set null,
  delivery_status text check (delivery_status = 'delivered'),
  delivery_target text check (length(delivery_target) <= 60),
  delivery_meta jsonb not null default '{}' check (length(delivery_meta::text) <= 2000),
  delivered_at timestamptz,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.patternly_generated_documents (workspace_id, created_at desc, id);
create index on public.patternly_generated_documents (template_id, created_at) where template_id is not null;
create index on public.patternly_generated_documents (bulk_run_id) where bulk_run_id is not null;
create index on public.patternly_generated_documents (created_by) where created_by is not null;

create table public.patternly_bulk_run_items (
  id uuid primary key default gen_random_uuid(),
  bulk_run_id uuid not null references public.patternly_bulk_runs (id) on delete cascade,
  row_index int not null,
  row_data jsonb not null,
  context_values jsonb not null,
  document_title text not null,
  generated_document_id uuid references public.patternly_generated_documents (id) on delete set null,
  status text not null default 'waiting' check (status in ('waiting', 'succeeded', 'failed')),
  error_message text,
  unique (bulk_run_id, row_index)
);
create index on public.patternly_bulk_run_items (bulk_run_id, status, row_index);
create index on public.patternly_bulk_run_items (generated_document_id) where generated_document_id is not null;

-- Who was asked about which version. core/approvals.sql does the rest.
create table public.patternly_template_approvals (
  id uuid primary key default gen_random_uuid(),
  template_id uuid not null references public.patternly_templates (id) on delete cascade,
  template_version int not null,
  request_note text check (length(request_note) <= 5000)
);
create index on public.patternly_template_approvals (template_id);

create table public.patternly_comments (
  id uuid primary key default gen_random_uuid(),
  template_id uuid not null references public.patternly_templates (id) on delete cascade,
  -- The id that the section's heading carries; without one, this is about all of it.
  section_id text check (length(section_id) <= 100),
  parent_id uuid,
  user_id uuid default auth.uid() references auth.users (id) on delete set null,
  content text not null check (trim(content) <> '' and length(content) <= 10000),
  is_resolved boolean not null default false,
  resolved_by uuid references auth.users (id) on delete set null,
  resolved_at timestamptz,
  created_at timestamptz not null default now(),
  unique (id, template_id),
  foreign key (parent_id, template_id) references public.patternly_comments (id, template_id) on delete cascade
);
create index on public.patternly_comments (template_id, created_at);
create index on public.patternly_comments (parent_id) where parent_id is not null;
create index on public.patternly_comments (user_id) where user_id is not null;
create index on public.patternly_comments (resolved_by) where resolved_by is not null;

create table public.patternly_template_locales (
  id uuid primary key default gen_random_uuid(),
  template_id uuid not null,
  workspace_id uuid not null,
  locale text not null check (locale ~ '^[A-Za-z-]{2,20}$'),
  status text not null default 'draft' check (status in ('draft', 'in_review', 'approved')),
  is_default boolean not null default false,
  title_override text check (length(title_override) <= 300),
  summary_override text check (length(summary_override) <= 1000),
  description_override text check (length(description_override) <= 5000),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  updated_at timestamptz not null default now(),
  unique (template_id, locale),
  foreign key (template_id, workspace_id) references public.patternly_templates (id, workspace_id) on delete cascade
);
create unique index on public.patternly_template_locales (template_id) where is_default;
create index on public.patternly_template_locales (workspace_id);
create index on public.patternly_template_locales (created_by) where created_by is not null;

create table public.patternly_section_translations (
  id uuid primary key default gen_random_uuid(),
  template_id uuid not null,
  workspace_id uuid not null,
  locale text not null check (locale ~ '^[A-Za-z-]{2,20}$'),
  section_id text not null check (length(section_id) <= 100),
  -- What it was translated from, so that a change of that shows.
  source text not null check (length(source) <= 64),
  title text not null default '' check (length(title) <= 500),
  content jsonb not null check (jsonb_typeof(content) = 'array' and length(content::text) <= 500000),
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  updated_at timestamptz not null default now(),
  unique (template_id, locale, section_id),
  foreign key (template_id, workspace_id) references public.patternly_templates (id, workspace_id) on delete cascade
);
create index on public.patternly_section_translations (workspace_id);
create index on public.patternly_section_translations (created_by) where created_by is not null;

create table public.patternly_test_fixtures (
  id uuid primary key default gen_random_uuid(),
  template_id uuid not null,
  workspace_id uuid not null,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  description text check (length(description) <= 2000),
  context jsonb not null default '{}' check (jsonb_typeof(context) = 'object' and length(context::text) <= 100000),
  expected_text text check (length(expected_text) <= 500000),
  tags text[] not null default '{}' check (cardinality(tags) <= 100),
  is_golden boolean not null default false,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  unique (id, template_id, workspace_id),
  foreign key (template_id, workspace_id) references public.patternly_templates (id, workspace_id) on delete cascade
);
create index on public.patternly_test_fixtures (template_id, created_at);
create index on public.patternly_test_fixtures (workspace_id);
create index on public.patternly_test_fixtures (created_by) where created_by is not null;

create table public.patternly_test_runs (
  id uuid primary key default gen_random_uuid(),
  fixture_id uuid not null,
  template_id uuid not null,
  workspace_id uuid not null,
  template_version int,
  status text not null check (status in ('pass', 'fail', 'skipped', 'error')),
  actual_text text not null default '' check (length(actual_text) <= 100000),
  diff text check (length(diff) <= 300000),
  error text check (length(error) <= 2000),
  duration_ms int not null check (duration_ms >= 1),
  triggered_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now(),
  foreign key (fixture_id, template_id, workspace_id) references public.patternly_test_fixtures (id, template_id, workspace_id) on delete cascade
);
create index on public.patternly_test_runs (fixture_id, created_at desc);
create index on public.patternly_test_runs (workspace_id);
create index on public.patternly_test_runs (triggered_by) where triggered_by is not null;

create table public.patternly_webhooks (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  name text not null check (trim(name) <> '' and length(name) <= 300),
  url text not null check (url ~ '^https?://\S+$' and length(url) <= 2000),
  events text[] not null,
  secret text not null check (length(secret) between 1 and 200),
  is_active boolean not null default true,
  created_by uuid references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
create index on public.patternly_webhooks (workspace_id);
create index on public.patternly_webhooks (created_by) where created_by is not null;

create table public.versalo_translation_memory (
  id uuid primary key default gen_random_uuid(),
  workspace_id uuid not null references public.workspaces (id) on delete cascade,
  source_text text not null check (trim(source_text) <> '' and length(source_text) <= 10000),
  target_text text not null check (trim(target_text) <> '' and length(target_text) <= 20000),
  source_language text not null check (source_language ~ '^[A-Za-z-]{2,20}$'),
  target_language text not null check (target_language ~ '^[A-Za-z-]{2,20}$'),
  quality_score int not null default 70 check (quality_score between 0 and 100),
  usage_count int not null default 0,
  domain text check (length(domain) <= 100),
  project_id uuid,
  created_by uuid default auth.uid() references auth.users (id) on delete set null,
  created_at timestamptz not null default now()
);
-- A text of thousands of letters doesn't fit an index.
create unique index on public.versalo_translation_memory (workspace_id, source_language, target_language, md5(source_text), md5(target_text));
create index on public.versalo_translation_memory (workspace_id, source_language, target_language, usage_count desc, id);
create index on public.versalo_translation_memory (created_by) where created_by is not null;
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.patternly_facts(p_template public.patternly_templates) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('id', p_template.id, 'workspace_id', p_template.workspace_id, 'version', p_template.version, 'title', p_template.title,
    'language', p_template.primary_language, 'jurisdictions', to_jsonb(p_template.jurisdiction_codes), 'body', p_template.body_tiptap,
    'formats', to_jsonb(p_template.output_formats), 'is_personal', p_template.is_personal, 'variables', app.patternly_own_variables(p_template))
$$;

create or replace function public.patternly_template_to_fill(p_template_id uuid, p_workspace_id uuid) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare v constant public.patternly_templates := (
  select t from public.patternly_templates t where id = p_template_id and (workspace_id = p_workspace_id or is_standard));
begin
  if v.id is null or not app.may_send(p_workspace_id, v.is_personal) then
    raise exception 'You can’t make documents of this template here.' using errcode = '42501';
  end if;
  return app.patternly_facts(v);
end $$;

select app.offer('public.patternly_template_to_fill(uuid,uuid)', 'authenticated');

create or replace function public.start_patternly_run(p_template_id uuid, p_workspace_id uuid, p_run jsonb, p_rows jsonb) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_template public.patternly_templates;
  v_run public.patternly_bulk_runs;
  v_rows constant int := jsonb_array_length(app.list(p_rows));
begin
  select * into v_template from public.patternly_templates where id = p_template_id and (workspace_id = p_workspace_id or is_standard);
  if v_template.id is null or not app.may_send(p_workspace_id, v_template.is_personal) then
    raise exception 'You can’t make documents of this template here.' using errcode = '42501';
  elsif v_rows = 0 then raise exception 'There are no rows to make documents of.' using errcode = 'PT422';
  elsif v_rows > 5000 then raise exception 'At most 5,000 documents can be made at once. Split the list.' using errcode = 'PT413'; end if;
  insert into public.patternly_bulk_runs (workspace_id, template_id, template_version, template_title, source_filename, output_format, language,
    jurisdiction_codes, column_mapping, body_tiptap, variables, notation, is_personal, total_rows, created_by)
  values (p_workspace_id, v_template.id, v_template.version, v_template.title, p_run ->> 'source_filename', p_run ->> 'output_format',
    v_template.primary_language, v_template.jurisdiction_codes, coalesce(p_run -> 'column_mapping', '{}'), v_template.body_tiptap,
    app.patternly_own_variables(v_template), coalesce(p_run -> 'notation', '{}'), v_template.is_personal, v_rows, auth.uid())
  returning * into v_run;
  insert into public.patternly_bulk_run_items (bulk_run_id, row_index, row_data, context_values, document_title)
  select v_run.id, n, coalesce(r -> 'row_data', '{}'), coalesce(r -> 'context_values', '{}'),
    left(coalesce(nullif(trim(r ->> 'document_title'), ''), v_template.title), 500)
  from jsonb_array_elements(p_rows) with ordinality e (r, n);
  perform public.schedule_work('patternly-run', jsonb_build_object('run_id', v_run.id, 'lane', v_run.id));
  return v_run.id;
end $$;

select app.offer('public.start_patternly_run(uuid,uuid,jsonb,jsonb)', 'authenticated');

create or replace function public.keep_patternly_rows(p_run_id uuid, p_rows jsonb) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v_run public.patternly_bulk_runs;
  v_done int;
  v_failed int;
begin
  select * into v_run from public.patternly_bulk_runs where id = p_run_id for update;
  if v_run.status is distinct from 'running' then return 0; end if;
  with results as materialized (
    select i.*, gen_random_uuid() as document_id, r ->> 'error' as error, r -> 'body' as body, r ->> 'text' as body_text
    from jsonb_array_elements(p_rows) r
    join public.patternly_bulk_run_items i on i.id = (r ->> 'id')::uuid and i.bulk_run_id = v_run.id and i.status = 'waiting'
  ), made as (
    insert into public.patternly_generated_documents (id, workspace_id, template_id, template_version, template_title, title, language,
      jurisdiction_codes, body_tiptap, body_text, context_values, output_format, is_personal, bulk_run_id, created_by)
    select document_id, v_run.workspace_id, v_run.template_id, v_run.template_version, v_run.template_title, document_title, v_run.language,
      v_run.jurisdiction_codes, body, coalesce(body_text, ''), context_values, v_run.output_format, v_run.is_personal, v_run.id, v_run.created_by
    from results where error is null
    returning id
  ), told as (
    update public.patternly_bulk_run_items i set status = case when error is null then 'succeeded' else 'failed' end,
      error_message = left(error, 2000), generated_document_id = (select id from made where id = r.document_id)
    from results r where i.id = r.id returning i.status
  )
  select count(*) filter (where status = 'succeeded'), count(*) filter (where status = 'failed') into v_done, v_failed from told;
  update public.patternly_bulk_runs set succeeded_rows = succeeded_rows + v_done, failed_rows = failed_rows + v_failed
  where id = v_run.id returning * into v_run;
  if v_run.succeeded_rows + v_run.failed_rows < v_run.total_rows then return v_run.total_rows - v_run.succeeded_rows - v_run.failed_rows; end if;
  update public.patternly_bulk_runs set status = case when succeeded_rows = 0 then 'failed' else 'completed' end, finished_at = now()
  where id = v_run.id returning * into v_run;
  perform app.happened(v_run, v_run.status, array[v_run.created_by], jsonb_build_object(
    'notice', case when v_run.failed_rows = 0 then 'Your documents are ready' else 'Some documents could not be made' end,
    'message', format('%s: %s made, %s failed', v_run.template_title, v_run.succeeded_rows, v_run.failed_rows),
    'severity', case when v_run.failed_rows = 0 then 'info' else 'warning' end, 'by', 'Templates'));
  return 0;
end $$;

select app.offer('public.keep_patternly_rows(uuid,jsonb)', 'service_role');

create or replace function public.cancel_patternly_run(p_run_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  update public.patternly_bulk_runs set status = 'cancelled', finished_at = now()
  where id = p_run_id and status = 'running' and workspace_id = any (app.my_workspaces('editor'))
    and (created_by = auth.uid() or workspace_id = any (app.my_workspaces('admin')));
  if not found then raise exception 'Only whoever began it can end it, and only while it runs.' using errcode = '42501'; end if;
end $$;

select app.offer('public.cancel_patternly_run(uuid)', 'authenticated');

create or replace function public.patternly_make_webhook(p_workspace_id uuid, p_name text, p_url text, p_events text[]) returns text
language plpgsql security definer set search_path = '' as $$
declare v_secret constant text := 'whsec_' || replace(gen_random_uuid()::text || gen_random_uuid()::text, '-', '');
begin
  if not p_workspace_id = any (app.my_workspaces('admin')) then
    raise exception 'Only an admin can make webhooks.' using errcode = '42501';
  end if;
  insert into public.patternly_webhooks (workspace_id, name, url, events, secret, created_by)
  values (p_workspace_id, trim(p_name), trim(p_url), p_events, v_secret, auth.uid());
  return v_secret;
end $$;

select app.offer('public.patternly_make_webhook(uuid,text,text,text[])', 'authenticated');

create or replace function app.patternly_approval_facts(p_template_id uuid) returns jsonb language sql stable security definer set search_path = '' as $$
  select jsonb_build_object('revision', revision, 'writers', to_jsonb(writers), 'people', jsonb_strip_nulls(jsonb_build_array(created_by)))
  from public.patternly_templates where id = p_template_id
$$;

create or replace function app.patternly_follow_approval(p_template_id uuid, p_state text) returns void language sql security definer set search_path = '' as $$
  update public.patternly_templates set is_approved = p_state = 'approved',
    approved_by = case p_state when 'approved' then auth.uid() end, approved_at = case p_state when 'approved' then now() end
  where id = p_template_id and (is_approved or p_state = 'approved')
$$;

create or replace function public.ask_patternly_review(p_template_id uuid, p_reviewer_ids uuid[], p_note text default null) returns int
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_templates;
  v_version int;
begin
  select * into v from public.patternly_templates where id = p_template_id and workspace_id = any (app.my_workspaces('editor')) for no key update;
  if v.id is null then raise exception 'You can''t change this template, or it no longer exists.' using errcode = '42501'; end if;
  select version into v_version from public.patternly_template_versions where template_id = v.id and version = v.version and revision = v.revision;
  v_version := coalesce(v_version, (app.patternly_keep_version(v.id, 'For review')).version);
  perform app.ask_approval('patternly_template_approvals', v.id,
    jsonb_build_array(jsonb_build_object('approval_type', 'any', 'approver_ids', to_jsonb(p_reviewer_ids))), false,
    jsonb_build_object('template_version', v_version, 'request_note', nullif(trim(p_note), '')));
  return v_version;
end $$;

select app.offer('public.ask_patternly_review(uuid,uuid[],text)', 'authenticated');

create or replace function app.patternly_keys(p_body jsonb) returns text[] language sql immutable set search_path = '' as $$
  with nodes as materialized (
    select node, n from jsonb_path_query(p_body,
      'strict $.** ? (@.type == "text" || @.type == "patternlyVariable" || @.type == "patternly_variable")') with ordinality e (node, n)
  ), found as (
    select n, 0 as m, node #>> '{attrs,key}' as key from nodes where node ->> 'type' <> 'text'
    union all
    select n, m, match[1] from nodes cross join lateral regexp_matches(node ->> 'text', '\{\{\s*([\w-]+)', 'g') with ordinality r (match, m)
    where node ->> 'type' = 'text' and strpos(node ->> 'text', '{{') > 0
  )
  select coalesce(array_agg(key order by n, m), '{}') from (
    select distinct on (key) key, n, m from found where key <> '' order by key, n, m) k
$$;

create or replace function app.patternly_read_text() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  new.title := trim(new.title);
  new.slug := coalesce(nullif(trim(new.slug), ''), nullif(trim(both '-' from regexp_replace(lower(new.title), '[^[:alnum:]]+', '-', 'g')), ''), 'template');
  if tg_op = 'UPDATE' then
    new.updated_at := now();
    if new.body_tiptap is not distinct from old.body_tiptap then return new; end if;
    new.revision := old.revision + 1;
  end if;
  new.variables_schema := jsonb_build_object('keys', app.patternly_keys(new.body_tiptap));
  new.clause_refs := array(
    select app.as_id(id #>> '{}') from (
      select id, min(n) as first from jsonb_path_query(new.body_tiptap, '$.content[*].attrs.clauseId') with ordinality e (id, n)
      group by id) c
    where app.as_id(id #>> '{}') is not null order by first);
  if auth.uid() is not null and auth.uid() <> all (new.writers) then new.writers := new.writers || auth.uid(); end if;
  return new;
end $$;

create or replace function app.patternly_tell_of_template() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'INSERT' then
    if new.workspace_id is not null then perform app.happened(new, 'created'); end if;
  elsif tg_op = 'DELETE' then
    if exists (select from public.workspaces where id = old.workspace_id) then perform app.happened(old, 'deleted'); end if;
  else
    if new.revision <> old.revision then
      perform app.happened(new, 'updated');
      -- Other words are another template than the one that people approved.
      perform app.lapse_approvals('patternly_template_approvals', new.id, old.revision);
    end if;
    perform app.happened(new, 'changed', p_details => app.changes(old, new, 'title', 'category_id', 'primary_language', 'is_personal'));
  end if;
  return null;
end $$;

create or replace function public.save_patternly_text(p_template_id uuid, p_revision int, p_body jsonb)
returns table (is_saved boolean, revision int, body jsonb) language plpgsql set search_path = '' as $$
#variable_conflict use_column
declare v_revision int;
begin
  update public.patternly_templates set body_tiptap = p_body
  where id = p_template_id and revision = p_revision returning revision into v_revision;
  if found then
    return query select true, v_revision, null::jsonb;
    return;
  end if;
  return query select false, t.revision, t.body_tiptap from public.patternly_templates t
    -- The same revision again: the row is there to read and not to change.
    where t.id = p_template_id and t.revision <> p_revision;
  if not found then
    raise exception 'You can''t change this template, or it no longer exists.' using errcode = '42501';
  end if;
end $$;

select app.offer('public.save_patternly_text(uuid,int,jsonb)', 'authenticated');

create or replace function app.patternly_own_variables(p_template public.patternly_templates) returns jsonb
language sql stable security definer set search_path = '' as $$
  select coalesce(jsonb_agg(to_jsonb(v) - '{id,workspace_id,template_id,is_active,created_by,created_at}'::text[]
    order by template_id is not null, key), '[]')
  from public.patternly_variables_registry v
  where workspace_id = p_template.workspace_id and (template_id is null or template_id = p_template.id) and is_active
    and p_template.variables_schema -> 'keys' ? key
$$;

create or replace function app.patternly_keep_version(p_template_id uuid, p_changelog text) returns public.patternly_template_versions
language plpgsql security definer set search_path = '' as $$
declare
  v public.patternly_templates;
  v_version public.patternly_template_versions;
begin
  update public.patternly_templates set version = version + 1 where id = p_template_id returning * into v;
  insert into public.patternly_template_versions
    (template_id, workspace_id, version, revision, title, body_tiptap, variables_schema, clause_refs, variables, changelog, created_by)
  values (v.id, v.workspace_id, v.version, v.revision, v.title, v.body_tiptap, v.variables_schema, v.clause_refs,
    app.patternly_own_variables(v), nullif(trim(p_changelog), ''), auth.uid())
  returning * into v_version;
  perform app.happened(v, 'version_saved', p_details => jsonb_strip_nulls(jsonb_build_object('version', v.version, 'message', v_version.changelog)));
  return v_version;
end $$;

create or replace function public.save_patternly_version(p_template_id uuid, p_changelog text default null) returns int
language plpgsql security definer set search_path = '' as $$
begin
  perform from public.patternly_templates where id = p_template_id and workspace_id = any (app.my_workspaces('editor')) for no key update;
  if not found then raise exception 'You can''t change this template, or it no longer exists.' using errcode = '42501'; end if;
  return (app.patternly_keep_version(p_template_id, p_changelog)).version;
end $$;

select app.offer('public.save_patternly_version(uuid,text)', 'authenticated');

create or replace function app.patternly_read_clause() returns trigger language plpgsql set search_path = '' as $$
begin
  new.title := trim(new.title);
  new.slug := coalesce(nullif(trim(new.slug), ''), nullif(trim(both '-' from regexp_replace(lower(new.title), '[^[:alnum:]]+', '-', 'g')), ''), 'clause');
  if new.body_tiptap is not null then new.variables_used := app.patternly_keys(new.body_tiptap); end if;
  new.updated_at := now();
  return new;
end $$;

create or replace function app.patternly_tell_of_comment() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_template public.patternly_templates;
begin
  select * into v_template from public.patternly_templates where id = new.template_id;
  perform app.happened(v_template, 'commented', array(
    select v_template.created_by
    union select user_id from public.patternly_comments where template_id = new.template_id and section_id is not distinct from new.section_id
    union select unnest(app.people_named(v_template.workspace_id, new.content))), jsonb_build_object('message', left(new.content, 500)));
  return null;
end $$;

create or replace function public.remember_translations(
  p_workspace_id uuid, p_from text, p_to text, p_pairs jsonb, p_user_id uuid default null, p_domain text default null, p_project_id uuid default null
) returns void language sql security definer set search_path = '' as $$
  insert into public.versalo_translation_memory as m
    (workspace_id, source_language, target_language, source_text, target_text, quality_score, domain, project_id, created_by)
  select distinct on (r ->> 'source', r ->> 'target') p_workspace_id, p_from, p_to, r ->> 'source', r ->> 'target',
    coalesce((r ->> 'quality')::int, 70), p_domain, p_project_id, p_user_id
  from jsonb_array_elements(p_pairs) r
  where trim(r ->> 'source') <> '' and trim(r ->> 'target') <> '' and length(r ->> 'source') <= 10000 and length(r ->> 'target') <= 20000
  on conflict (workspace_id, source_language, target_language, md5(source_text), md5(target_text)) do update
  set quality_score = greatest(m.quality_score, excluded.quality_score), usage_count = m.usage_count + 1
$$;

select app.offer('public.remember_translations(uuid,text,text,jsonb,uuid,text,uuid)', 'service_role');

create or replace function public.recall_translations(p_workspace_id uuid, p_from text, p_to text, p_texts text[]) returns jsonb
language sql security definer set search_path = '' as $$
  with found as (
    select distinct on (source_text) id, source_text, target_text from public.versalo_translation_memory
    where workspace_id = p_workspace_id and source_language = p_from and target_language = p_to
      and md5(source_text) in (select md5(t) from unnest(p_texts) t) and source_text = any (p_texts)
    order by source_text, quality_score desc, usage_count desc, created_at desc, id
  ), used as (
    update public.versalo_translation_memory m set usage_count = usage_count + 1 from found f where m.id = f.id
  )
  select coalesce(jsonb_agg(jsonb_build_object('source', source_text, 'target', target_text)), '[]') from found
$$;

select app.offer('public.recall_translations(uuid,text,text,text[])', 'service_role');
set check_function_bodies = on;
-- End of the functions.

select app.protect_by('public.patternly_templates', 'is_standard or workspace_id = any ((select app.my_workspaces())::uuid[])',
  'workspace_id = any ((select app.my_workspaces(''editor''))::uuid[])'), app.keep_in_workspace('public.patternly_templates');
-- What follows from the text, from a review or from the marketplace is written by the functions for it.
revoke insert, update on public.patternly_templates from authenticated;
grant insert (workspace_id, slug, title, description, summary, category_id, jurisdiction_codes, languages, primary_language, body_tiptap, output_formats,
    signature_required, signature_party_keys, is_personal, tags, cover_image_url, estimated_minutes, difficulty),
  update (slug, title, description, summary, category_id, jurisdiction_codes, languages, primary_language, body_tiptap, output_formats,
    signature_required, signature_party_keys, is_personal, tags, cover_image_url, estimated_minutes, difficulty)
  on public.patternly_templates to authenticated;

select app.protect_workspace('public.patternly_template_versions'), app.only_read('public.patternly_template_versions');
select app.protect_workspace('public.patternly_variables_registry'), app.protect_workspace('public.patternly_template_locales'),
  app.protect_workspace('public.patternly_section_translations'), app.protect_workspace('public.patternly_test_fixtures'),
  app.protect_workspace('public.patternly_test_runs'), app.protect_workspace('public.versalo_translation_memory');
revoke update, delete on public.patternly_test_runs from authenticated;

select app.protect_by('public.patternly_clauses', 'is_standard or workspace_id = any ((select app.my_workspaces())::uuid[])',
  'workspace_id = any ((select app.my_workspaces(''editor''))::uuid[])'), app.keep_in_workspace('public.patternly_clauses');

-- Whoever may see agreements sees what was made. What tells of somebody's pay is open to whoever sees pay, and to whoever made it.
do $$
declare
  v_open constant text := $sql$workspace_id = any ((select app.my_workspaces())::uuid[]) and (
    created_by = (select auth.uid())
    or case when is_personal then workspace_id = any ((select app.my_pay_workspaces('payroll.view'))::uuid[])
      else workspace_id = any ((select app.my_agreement_workspaces())::uuid[]) end)$sql$;
  v_own constant text := $sql$workspace_id = any ((select app.my_workspaces('editor'))::uuid[]) and (
    created_by = (select auth.uid()) or workspace_id = any ((select app.my_workspaces('admin'))::uuid[]))$sql$;
begin
  perform app.protect_by('public.patternly_generated_documents', v_open, v_own), app.protect_by('public.patternly_bulk_runs', v_open, v_own);
end $$;
revoke insert, update on public.patternly_generated_documents from authenticated;
grant update (delivery_status, delivery_target, delivery_meta, delivered_at) on public.patternly_generated_documents to authenticated;
revoke insert, update on public.patternly_bulk_runs from authenticated;
create policy ended on public.patternly_bulk_runs as restrictive for delete to authenticated using (status <> 'running');
select app.lock_table('public.patternly_bulk_run_items'), app.only_read('public.patternly_bulk_run_items');
create policy read on public.patternly_bulk_run_items for select to authenticated using (bulk_run_id in (select id from public.patternly_bulk_runs));

-- Whoever reads a workspace's template reads what is said about it. Editors talk, and words are their writer's own.
select app.lock_table('public.patternly_comments');
create policy read on public.patternly_comments for select to authenticated using (
  template_id in (select id from public.patternly_templates where workspace_id = any ((select app.my_workspaces())::uuid[])));
create policy write on public.patternly_comments to authenticated using (
  template_id in (select id from public.patternly_templates where workspace_id = any ((select app.my_workspaces('editor'))::uuid[])));
create policy own_words on public.patternly_comments as restrictive for delete to authenticated using (user_id = (select auth.uid())
  or template_id in (select id from public.patternly_templates where workspace_id = any ((select app.my_workspaces('admin'))::uuid[])));
revoke insert, update on public.patternly_comments from authenticated;
grant insert (template_id, section_id, parent_id, content), update (is_resolved, resolved_by, resolved_at) on public.patternly_comments to authenticated;

select app.protect_workspace('public.patternly_webhooks', 'admin', 'admin'), app.open_webhooks('juriva', 'public.patternly_webhooks');
revoke insert, update on public.patternly_webhooks from authenticated;
grant update (is_active) on public.patternly_webhooks to authenticated;

create trigger read_text before insert or update on public.patternly_templates for each row execute function app.patternly_read_text();
create trigger read_text before insert or update on public.patternly_clauses for each row execute function app.patternly_read_clause();
select app.touches('public.patternly_template_locales'), app.touches('public.patternly_section_translations');

select app.keep_history('public.patternly_templates', 'juriva', 'template', 'title', 'templates/{id}', p_tells => '{version,is_approved}', p_remains => 'viewer');
select app.keep_history('public.patternly_bulk_runs', 'juriva', 'run', 'template_title', 'templates/runs/{id}',
  p_tells => '{template_id,succeeded_rows,failed_rows}');
create trigger tell after insert or update or delete on public.patternly_templates for each row execute function app.patternly_tell_of_template();
create trigger tell after insert on public.patternly_comments for each row execute function app.patternly_tell_of_comment();

select app.hold_approvals('public.patternly_template_approvals', 'template_id', 'templates/{id}/review', 'app.patternly_approval_facts',
  'app.patternly_follow_approval');
select app.lock_table('public.patternly_template_approvals'), app.only_read('public.patternly_template_approvals');
create policy read on public.patternly_template_approvals for select to authenticated using (
  template_id in (select id from public.patternly_templates where workspace_id = any ((select app.my_workspaces())::uuid[])));

select app.announce('public.patternly_templates', 'public.patternly_template_versions', 'public.patternly_variables_registry', 'public.patternly_clauses',
  'public.patternly_generated_documents', 'public.patternly_bulk_runs', 'public.patternly_template_approvals', 'public.patternly_comments',
  'public.patternly_template_locales', 'public.patternly_section_translations', 'public.patternly_test_fixtures', 'public.patternly_test_runs',
  'public.patternly_webhooks', 'public.versalo_translation_memory');
