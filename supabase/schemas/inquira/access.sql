-- A form is its author's, within a workspace. Colleagues, admins included, see it once they are on its author's list.

-- Whose forms the caller may read, or do more with: "<workspace> <author>", as the row rules compare them.
create or replace function app.my_form_authors(p_least text default 'viewer') returns text[]
language sql stable security definer set search_path = '' as $$
  with places as (select unnest(app.my_workspaces(case p_least when 'editor' then 'editor' else 'viewer' end)) as id)
  select coalesce(array_agg(place), '{}') from (
    select id || ' ' || auth.uid() as place from places
    union all
    select m.workspace_id || ' ' || m.owner_id from public.inquira_members m join places on places.id = m.workspace_id
    where m.user_id = auth.uid() and array_position('{viewer,commenter,editor}', m.role) >= array_position('{viewer,commenter,editor}', p_least)) p
$$;

-- The form, locked, if the caller may do this with it.
create or replace function app.inquira_form(p_id uuid, p_least text default 'editor') returns public.inquira_forms
language plpgsql security definer set search_path = '' as $$
declare v_form public.inquira_forms;
begin
  select * into v_form from public.inquira_forms
  where id = p_id and workspace_id || ' ' || user_id = any (app.my_form_authors(p_least)) for update;
  if v_form.id is null then raise exception 'You may not change this form, or it no longer exists.' using errcode = '42501'; end if;
  return v_form;
end $$;

-- Rows of one form, found through "form_id". Whoever reads the form reads them, and its editors write them.
create or replace function app.protect_on_form(p_table regclass, p_is_written boolean default true) returns void
language plpgsql set search_path = '' as $$
declare v_write constant text := 'form_id in (select id from public.inquira_forms
  where workspace_id || '' '' || user_id = any ((select app.my_form_authors(''editor''))::text[]))';
begin
  perform app.lock_table(p_table);
  execute format('create policy read on %s for select to authenticated using (form_id in (select id from public.inquira_forms))', p_table);
  execute format('create policy remove on %s for delete to authenticated using (%s)', p_table, v_write);
  if not p_is_written then return; end if;
  execute format('create policy add on %s for insert to authenticated with check (%s)', p_table, v_write);
  execute format('create policy change on %s for update to authenticated using (%s)', p_table, v_write);
end $$;

-- What visitors sent lies below "<workspace>/inquira/answers/<form>/". Only the server puts something there.
create or replace function app.inquira_may_use_answers(p_paths text[], p_write boolean) returns boolean
language sql stable security definer set search_path = '' as $$
  select not p_write and not exists (
    select from unnest(p_paths) path left join public.inquira_forms f
      on f.id = app.as_id(split_part(path, '/', 4)) and f.workspace_id = app.as_id(split_part(path, '/', 1))
        and f.workspace_id || ' ' || f.user_id = any (app.my_form_authors())
    where f.id is null)
$$;

-- Forms of somebody who left go on to whoever edits them, else to the workspace's owner: they may still be answered.
create or replace function app.inquira_hand_on(p_workspace_id uuid, p_author_id uuid) returns void
language plpgsql security definer set search_path = '' as $$
declare v_next constant uuid := app.first_here(p_workspace_id, variadic array(
  select user_id from public.inquira_members
  where workspace_id = p_workspace_id and owner_id = p_author_id and role = 'editor' order by created_at, id));
begin
  delete from public.inquira_members where workspace_id = p_workspace_id and p_author_id in (owner_id, user_id);
  if v_next is null or v_next = p_author_id then return; end if;
  update public.inquira_forms set user_id = v_next where workspace_id = p_workspace_id and user_id = p_author_id;
  update public.inquira_trash set deleted_by = v_next
  where deleted_by = p_author_id and form_id in (select id from public.inquira_forms where workspace_id = p_workspace_id and user_id = v_next);
end $$;

create or replace function app.inquira_pass_on() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'DELETE' or new.role = 'guest' then perform app.inquira_hand_on(old.workspace_id, old.user_id); end if;
  return null;
end $$;

-- An account's places in workspaces end after its forms have lost it and its trash is gone, so they are passed on before.
create or replace function app.inquira_see_off() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  perform app.inquira_hand_on(workspace_id, old.id) from (select distinct workspace_id from public.inquira_forms where user_id = old.id) w;
  return old;
end $$;
create or replace function app.my_trashed_forms() returns uuid[] language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(form_id), '{}') from public.inquira_trash where deleted_by = auth.uid()
$$;
