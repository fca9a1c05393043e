-- The mailboxes of somebody: their own, and those of colleagues who let them in. p_right is "read", "organize" or
-- "send", or "own" for what is the owner's alone. Whoever left the company is no colleague any more.
create or replace function app.postara_open_to(p_user_id uuid, p_right text) returns uuid[]
language sql stable security definer set search_path = '' as $$
  select coalesce(array_agg(a.id), '{}') from public.postara_accounts a
  where a.closed_at is null and a.connection_id is not null and (
    a.user_id = p_user_id
    or p_right <> 'own' and exists (
      select from public.postara_delegates d
      join public.workspace_members own on own.user_id = a.user_id and own.role <> 'guest'
      join public.workspace_members theirs on theirs.workspace_id = own.workspace_id and theirs.user_id = d.delegate_user_id and theirs.role <> 'guest'
      where d.account_id = a.id and d.delegate_user_id = p_user_id and (p_right = 'read' or d.permissions -> p_right = 'true')))
$$;

create or replace function app.postara_mine(p_right text default 'read') returns uuid[]
language sql stable security definer set search_path = '' as $$
  select app.postara_open_to(auth.uid(), p_right)
$$;

-- For functions that act past the row rules.
create or replace function app.postara_require(p_account_id uuid, p_right text) returns void language plpgsql stable set search_path = '' as $$
begin
  if p_account_id = any (app.postara_mine(p_right)) then return; end if;
  raise exception 'This mailbox isn''t open to you, or not for this.' using errcode = '42501';
end $$;

create or replace function app.postara_protect(p_right text, variadic p_tables regclass[]) returns void language plpgsql set search_path = '' as $$
declare
  v_table regclass;
  v_write constant text := format('account_id = any ((select app.postara_mine(%L))::uuid[])', p_right);
begin
  foreach v_table in array p_tables loop
    perform app.protect_by(v_table, case p_right when 'own' then v_write else 'account_id = any ((select app.postara_mine())::uuid[])' end, v_write);
    execute format('create trigger stay before update of account_id on %s for each row
      when (new.account_id is distinct from old.account_id) execute function app.postara_stay()', v_table);
  end loop;
end $$;

create or replace function app.postara_stay() returns trigger language plpgsql set search_path = '' as $$
begin
  raise exception 'This stays in its mailbox.' using errcode = '42501';
end $$;

-- What people read, and the backend alone writes. Nobody chooses an id there, and a mailbox may hold a million rows, so nothing
-- is noted of deleted ones. A thread with codes or links for its owner is for nobody else.
create or replace function app.postara_protect_mail(p_table regclass, p_has_secrets boolean) returns void language plpgsql set search_path = '' as $$
begin
  execute format('alter table %s enable row level security', p_table);
  execute format('revoke all on %s from anon, authenticated', p_table);
  execute format('grant select on %s to authenticated', p_table);
  execute format('grant all on %s to service_role', p_table);
  execute format('create policy read on %s for select to authenticated using (account_id = any ((select app.postara_mine())::uuid[])%s)', p_table,
    case when p_has_secrets then ' and (not is_private or account_id = any ((select app.postara_mine(''own''))::uuid[]))' end);
end $$;

-- Whoever has somebody's new password could read their mail, and with it take over everything else. So their mailboxes
-- close until they enter what only they know: the mailbox's own password. Those of others, who let them in, do so anew.
create or replace function app.postara_doubt_owner(p_about jsonb) returns jsonb language plpgsql set search_path = '' as $$
begin
  update public.postara_accounts set closed_at = now() where user_id = (p_about ->> 'user_id')::uuid and closed_at is null;
  delete from public.postara_delegates where delegate_user_id = (p_about ->> 'user_id')::uuid;
  return null;
end $$;

-- Keeps a mailbox that was found to open. Connected anew, it goes on with the mail that is here. Anybody can name an address
-- and a server of their own that takes any password, so one that was closed opens only to who it belongs to at its provider.
create or replace function public.postara_keep_account(p_connection_id uuid, p_display_name text default null) returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v constant public.connected_accounts := (select c from public.connected_accounts c where id = p_connection_id);
  v_holder constant uuid := md5(lower(concat_ws(' ', v.provider, v.settings ->> 'subject', v.settings #>> '{imap,host}', v.settings #>> '{imap,username}')))::uuid;
  v_id uuid;
begin
  perform from auth.users where id = v.user_id for no key update;
  if exists (select from public.postara_accounts where user_id = v.user_id and lower(address) = lower(v.address)
    and connection_id is not null and closed_at is not null and holder is distinct from v_holder)
  then
    raise exception 'This mailbox was closed when somebody else set your password. Connect it as before, with the same server and name, or disconnect it first: then the mail that is kept here is removed.'
      using errcode = 'PT409';
  end if;
  update public.postara_accounts set connection_id = v.id, closed_at = null, error = null, provider = v.provider, holder = v_holder,
    display_name = coalesce(p_display_name, display_name)
  where user_id = v.user_id and lower(address) = lower(v.address) and connection_id is not null returning id into v_id;
  if v_id is null then
    insert into public.postara_accounts (user_id, connection_id, provider, holder, address, display_name)
    values (v.user_id, v.id, v.provider, v_holder, v.address, coalesce(p_display_name, nullif(v.name, ''))) returning id into v_id;
  end if;
  perform app.postara_look_at(v_id, now());
  return v_id;
end $$;
select app.offer('public.postara_keep_account(uuid,text)', 'service_role');

-- Lets go of a mailbox: its password and the way in at once, what is kept of its mail after that, piece by piece.
create or replace function public.postara_disconnect(p_account_id uuid) returns void language plpgsql security definer set search_path = '' as $$
begin
  delete from public.connected_accounts where id in (
    select connection_id from public.postara_accounts where id = p_account_id and user_id = auth.uid());
  if not found then raise exception 'Only its owner can let go of a mailbox.' using errcode = '42501'; end if;
  perform app.wake_work('postara-remove');
end $$;
select app.offer('public.postara_disconnect(uuid)', 'authenticated');

-- Removes some of the mail of mailboxes that somebody let go of, and says whether there is more.
create or replace function public.postara_remove() returns boolean language plpgsql security definer set search_path = '' as $$
declare v_id uuid;
begin
  select id into v_id from public.postara_accounts where connection_id is null limit 1;
  if v_id is null then return false; end if;
  delete from public.postara_threads where id in (select id from public.postara_threads where account_id = v_id limit 2000);
  if not found then delete from public.postara_accounts where id = v_id; end if;
  return true;
end $$;
select app.offer('public.postara_remove()', 'service_role');

create or replace function app.postara_look_at(p_account_id uuid, p_at timestamptz) returns void language sql security definer set search_path = '' as $$
  select app.wake_work('postara-look', p_at, jsonb_build_object('account_id', p_account_id, 'lane', 'mailbox ' || p_account_id))
$$;

create or replace function app.postara_plan_look(p_account_id uuid) returns void language sql security definer set search_path = '' as $$
  select app.postara_look_at(id, now() + interval '5 minutes') from public.postara_accounts
  where id = p_account_id and connection_id is not null and closed_at is null
$$;

-- A delegate is a colleague, whom only the owner names.
create or replace function public.postara_invite_delegate(p_account_id uuid, p_email text, p_permissions jsonb default '{}') returns uuid
language plpgsql security definer set search_path = '' as $$
declare
  v_email constant text := lower(trim(p_email));
  v_user_id uuid;
  v_id uuid;
begin
  perform app.postara_require(p_account_id, 'own');
  select p.user_id into v_user_id from public.profiles p where lower(p.email) = v_email and exists (
    select from public.workspace_members own join public.workspace_members theirs using (workspace_id)
    where own.user_id = auth.uid() and theirs.user_id = p.user_id and own.role <> 'guest' and theirs.role <> 'guest');
  if v_user_id = auth.uid() then
    raise exception 'You can''t delegate access to yourself.' using errcode = 'PT422';
  elsif v_user_id is null then
    raise exception 'No Orvane account found for %. They must sign up first.', v_email
      using errcode = 'PT422', hint = 'Only colleagues, who share a workspace with you, can look after your mail.';
  end if;
  insert into public.postara_delegates (account_id, granter_user_id, delegate_user_id, invited_email, permissions)
  values (p_account_id, auth.uid(), v_user_id, v_email, p_permissions)
  on conflict (account_id, delegate_user_id) do update set permissions = excluded.permissions returning id into v_id;
  return v_id;
end $$;
select app.offer('public.postara_invite_delegate(uuid,text,jsonb)', 'authenticated');

-- Whoever was taken out comes back as a colleague one day, and not into the mail of those who once let them in.
create or replace function app.postara_end_delegates() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  delete from public.postara_delegates d where old.user_id in (d.delegate_user_id, d.granter_user_id) and not exists (
    select from public.workspace_members own join public.workspace_members theirs using (workspace_id)
    where own.user_id = d.granter_user_id and theirs.user_id = d.delegate_user_id and own.role <> 'guest' and theirs.role <> 'guest');
  return null;
end $$;

create or replace function public.postara_may(p_account_id uuid, p_right text) returns boolean language sql stable set search_path = '' as $$
  select p_account_id = any (app.postara_mine(p_right))
$$;
select app.offer('public.postara_may(uuid,text)', 'authenticated');

-- There is more to read than one call could.
create or replace function public.postara_look_again(p_account_id uuid) returns void language sql security definer set search_path = '' as $$
  select app.postara_look_at(p_account_id, now())
$$;
select app.offer('public.postara_look_again(uuid)', 'service_role');

-- Whether the caller is the one who listens to a mailbox from now on. For all other windows its news come as rows.
create or replace function public.postara_listen(p_account_id uuid, p_seconds int) returns boolean language plpgsql security definer set search_path = '' as $$
begin
  update public.postara_accounts set listened_until = now() + make_interval(secs => p_seconds)
  where id = p_account_id and coalesce(listened_until, '-infinity') < now() + interval '8 seconds';
  return found;
end $$;
select app.offer('public.postara_listen(uuid,integer)', 'service_role');
