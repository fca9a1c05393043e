-- A form is its author's, within a workspace. Colleagues, admins included, see it once they are on its author's list.

-- Whose forms the caller may read, or do more with: "<workspace> <author>", as the row rules compare them.
create or replace function app.my_form_authors(p_least text default 'viewer') returns text[]
language sql stable security definer set search_path = '' as $$
  with places as (select unnest(app.my_workspaces(case p_least when 'editor' then 'editor' else 'guest' end)) as id)
  select coalesce(array_agg(place), '{}') from (
    select id || ' ' || auth.uid() as place from places
    union all
    select m.workspace_id || ' ' || m.owner_id from public.inquira_members m join places on places.id = m.workspace_id
    where m.user_id = auth.uid() and array_position('{viewer,commenter,editor}', m.role) >= array_position('{viewer,commenter,editor}', p_least)) p
$$;

-- Lets somebody who doesn't work here read the caller's forms, or talk about them as well. They come as a guest of the workspace
-- and find nothing else there. Who is a guest already, for something else, has the forms at once.
create or replace function public.inquira_invite(p_workspace_id uuid, p_email text, p_role text) returns jsonb
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_open public.workspace_invitations;
  v_letter jsonb;
begin
  if p_workspace_id <> all (app.my_workspaces('editor')) then
    raise exception 'Only those who make forms here can invite people to them.' using errcode = '42501';
  elsif p_role <> all ('{viewer,commenter}') then
    raise exception 'Whoever changes forms needs a place in the workspace.' using errcode = 'PT422';
  end if;
  select * into v_open from public.workspace_invitations where workspace_id = p_workspace_id and email = v_email and accepted_at is null;
  if v_open.app is distinct from 'inquira' or v_open.role <> 'guest' or v_open.invited_by is distinct from auth.uid() then
    -- Its link opens what others invited them to, and so is none of the caller's. Once it is taken up, the forms are open too.
    if v_open.expires_at <= now() then
      raise exception 'The invitation that % has from somebody else has expired. Ask an admin to send it again.', v_email using errcode = 'PT409';
    end if;
  else
    v_open := null;
  end if;
  v_letter := case when v_open.id is null then app.invite_guest(p_workspace_id, v_email, 'inquira') else app.invitation_letter(p_workspace_id, null) end;
  insert into public.inquira_members as m (workspace_id, owner_id, user_id, email, role, expires_at)
  values (p_workspace_id, auth.uid(), app.guest_with(p_workspace_id, v_email), v_email, p_role,
    coalesce(v_open.expires_at, (select expires_at from public.workspace_invitations where token = v_letter ->> 'token')))
  on conflict (workspace_id, owner_id, email) do update set role = excluded.role, user_id = coalesce(m.user_id, excluded.user_id), expires_at = excluded.expires_at;
  return v_letter;
end $$;
select app.offer('public.inquira_invite(uuid,text,text)', 'authenticated');

-- Whoever takes up an invitation, whatever it was to, had its link and so is the person with its address.
create or replace function app.inquira_let_in() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if new.email <> app.my_email() then return null; end if;
  delete from public.inquira_members m where workspace_id = new.workspace_id and email = new.email and user_id is null
    and (owner_id = auth.uid() or exists (
      select from public.inquira_members o where o.workspace_id = m.workspace_id and o.owner_id = m.owner_id and o.user_id = auth.uid()));
  update public.inquira_members set user_id = auth.uid(), expires_at = null
  where workspace_id = new.workspace_id and email = new.email and user_id is null;
  return null;
end $$;

-- An invitation to forms alone ends with the last of them.
create or replace function app.inquira_take_back() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.workspace_invitations i using gone g
  where g.user_id is null and i.workspace_id = g.workspace_id and i.email = g.email and i.accepted_at is null and i.role = 'guest' and i.app = 'inquira'
    and not exists (select from public.inquira_members m where m.workspace_id = g.workspace_id and m.email = g.email);
  return null;
end $$;

create or replace function app.inquira_opens_to_guest(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(exists (select from public.inquira_members where workspace_id = (p_about ->> 'workspace_id')::uuid and user_id = auth.uid()))
$$;

create or replace function app.inquira_list_for_guest(p_about jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select app.inquira_opens_to_guest(p_about) where p_about ->> 'list' = 'inquira_forms'
$$;

create or replace function app.inquira_invited_to(p_invitation jsonb) returns jsonb language sql stable security definer set search_path = '' as $$
  select to_jsonb(format('%s’s forms', app.person_label((p_invitation ->> 'invited_by')::uuid)))
  where p_invitation ->> 'app' = 'inquira' and p_invitation ->> 'role' = 'guest'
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
declare
  v_next uuid := app.first_here(p_workspace_id, variadic array(
    select user_id from public.inquira_members
    where workspace_id = p_workspace_id and owner_id = p_author_id and role = 'editor' order by created_at, id));
  v_rule public.rules;
  v_former constant text := (select lower(email) from auth.users where id = p_author_id);
begin
  if v_next is null or v_next = p_author_id then
    -- The owner goes, and an admin looks after the workspace.
    select user_id into v_next from public.workspace_members
    where workspace_id = p_workspace_id and user_id <> p_author_id and role in ('owner', 'admin') order by role = 'owner' desc, created_at, user_id limit 1;
  end if;
  delete from public.inquira_members where workspace_id = p_workspace_id and p_author_id in (owner_id, user_id);
  if v_next is null then return; end if;
  -- News of who answers no longer goes to whoever left, but to whom the form has now.
  update public.inquira_forms f set settings = jsonb_set(settings, '{submissionAlertRecipients}', to_jsonb((
    select string_agg(case when lower(trim(r)) = v_former then u.email else trim(r) end, ', ' order by n)
    from unnest(string_to_array(f.settings ->> 'submissionAlertRecipients', ',')) with ordinality e (r, n))))
  from auth.users u
  where u.id = v_next and workspace_id = p_workspace_id and user_id = p_author_id
    and strpos(lower(settings ->> 'submissionAlertRecipients'), v_former) > 0;
  update public.inquira_forms set user_id = v_next where workspace_id = p_workspace_id and user_id = p_author_id;
  -- A webhook tells of all its author's forms. It waits until the next one knows where it sends them.
  if found then
    with passed as (
      update public.inquira_webhooks w set created_by = v_next, is_active = false
      from (select id, is_active from public.inquira_webhooks) before
      where before.id = w.id and workspace_id = p_workspace_id and created_by = p_author_id returning w.id, w.name, before.is_active)
    insert into public.notices (user_id, workspace_id, app, event, title, message, severity, place, record_table, record_ids)
    select v_next, p_workspace_id, 'inquira', 'webhook_stopped', format('“%s” stopped', name),
      'Whoever made this webhook has left. See where it sends answers, and switch it on: it then tells of all your forms.',
      'warning', 'webhooks', 'inquira_webhooks', array[id]
    from passed where is_active;
  end if;
  -- Nobody but its author sees a workflow, and one that stopped for good would be missed by those who answer.
  for v_rule in
    update public.rules set written_by = v_next where workspace_id = p_workspace_id and app = 'inquira' and written_by = p_author_id returning *
  loop
    if v_rule.is_active then perform app.stop_rule_of_former(v_rule.id); end if;
  end loop;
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
