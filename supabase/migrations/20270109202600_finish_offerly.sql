-- Nobody publishes what a colleague is writing, and pictures go with the text that showed them.

alter table public.offerly_content_sections
  add column written_by uuid references auth.users (id) on delete set null,
  add column written_at timestamptz;
create index on public.offerly_content_sections (written_by) where written_by is not null;

-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
drop function offerly_set_status(uuid[],text);

create or replace function app.offerly_count_text() returns trigger language plpgsql set search_path = '' as $$
begin
  new.title := trim(new.title);
  if tg_op = 'UPDATE' and new.body is distinct from old.body then
    new.body_revision := old.body_revision + 1;
    new.written_by := auth.uid();
    new.written_at := now();
  end if;
  return new;
end $$;

create or replace function public.offerly_set_status(p_ids uuid[], p_status text, p_with_unfinished boolean default false)
returns table (title text, writer text) language plpgsql security definer set search_path = '' as $$
#variable_conflict use_column
declare
  v_publishes constant boolean := p_status = 'published';
  v_sections public.offerly_content_sections[];
begin
  perform from public.offerly_content_sections
  where id = any (p_ids) and workspace_id = any (app.my_workspaces('editor')) order by id for update;
  if v_publishes and not p_with_unfinished then
    return query select s.title, app.person_label(s.written_by) from public.offerly_content_sections s
      where s.id = any (p_ids) and s.workspace_id = any (app.my_workspaces('editor'))
        and s.written_by <> auth.uid() and s.written_at > now() - interval '2 minutes'
        and s.body is distinct from s.published_body
      order by s.position, s.id;
    if found then return; end if;
  end if;
  update public.offerly_content_sections set
    status = p_status,
    published_title = case when v_publishes then title end,
    published_body = case when v_publishes then body end,
    published_at = case when v_publishes then now() end
  where id = any (p_ids) and workspace_id = any (app.my_workspaces('editor'));
  select coalesce(array_agg(s), '{}') into v_sections from public.offerly_content_sections s
  where id = any (p_ids) and workspace_id = any (app.my_workspaces('editor'));
  if cardinality(v_sections) <> (select count(distinct id) from unnest(p_ids) id) then
    raise exception 'You can''t change these sections, or one of them no longer exists.' using errcode = '42501';
  end if;
  perform app.happened(v_sections, case when v_publishes then 'published' else 'taken_off' end);
end $$;

select app.offer('public.offerly_set_status(uuid[],text,boolean)', 'authenticated');

create or replace function app.offerly_let_pictures_go() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform public.schedule_work('offerly-pictures', jsonb_build_object('workspace_id', workspace_id, 'keys', jsonb_agg(key)),
    now() + interval '30 days')
  from (
    select distinct (to_jsonb(g) ->> 'workspace_id')::uuid as workspace_id, app.offerly_pictures_in(to_jsonb(g)) as key from gone g
  ) k
  where exists (select from public.workspaces w where w.id = workspace_id)
  group by workspace_id;
  return null;
end $$;

create or replace function app.offerly_pictures_in(p_record jsonb) returns setof text language sql immutable set search_path = '' as $$
  select distinct key #>> '{}' from jsonb_path_query(p_record, 'lax $.**."data-s3-key"') key where key #>> '{}' ~ '^pictures/[0-9a-f-]{36}$'
$$;

create or replace function public.offerly_unused_pictures(p_workspace_id uuid, p_keys text[]) returns setof text
language sql stable security definer set search_path = '' as $$
  select unnest(p_keys)
  except select app.offerly_pictures_in(jsonb_build_array(body, published_body)) from public.offerly_content_sections where workspace_id = p_workspace_id
  except select app.offerly_pictures_in(content) from public.offerly_templates where workspace_id = p_workspace_id
$$;

select app.offer('public.offerly_unused_pictures(uuid,text[])', 'service_role');
set check_function_bodies = on;
-- End of the functions.

create trigger let_pictures_go after delete on public.offerly_content_sections referencing old table as gone
  for each statement execute function app.offerly_let_pictures_go();
create trigger let_pictures_go after delete on public.offerly_templates referencing old table as gone
  for each statement execute function app.offerly_let_pictures_go();
