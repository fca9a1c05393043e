-- A link that ends, or goes to someone else, takes its codes and sessions along.
create or replace function app.end_outside_visits() returns trigger
language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and new.is_active and new.token = old.token
    and coalesce(new.expires_at > now(), true)
    and to_jsonb(new) -> 'email' is not distinct from to_jsonb(old) -> 'email' then return null; end if;
  delete from public.outside_codes where link_id = old.id;
  delete from public.outside_sessions where link_id = old.id;
  return null;
end $$;

-- Links are looked up by this, so that the time it takes tells nothing about other tokens.
create or replace function app.token_digest(p_token text) returns bytea language sql immutable set search_path = '' as $$
  select sha256(replace(p_token, '\', '\\')::bytea)
$$;

-- Lets the links of a table open pages, in one line. Whoever has such a link can answer in the name of the person who got it,
-- so only its maker reads the token, by own_outside_link. Where visitors just look, any colleague may copy it.
create or replace function app.open_outside(p_table regclass, p_kind text, p_only_shows boolean default false) returns void
language plpgsql set search_path = '' as $$
begin
  if not p_only_shows then
    perform app.hide_columns(p_table, variadic array(
      select attname::text from pg_attribute where attrelid = p_table and attnum > 0 and not attisdropped and attname like '%token'));
  end if;
  insert into app.outside_links (kind, link_table) values (p_kind, p_table::text);
  execute format('create unique index on %s (app.token_digest(token))', p_table);
  execute format('create trigger end_outside_visits after update or delete on %s
    for each row execute function app.end_outside_visits()', p_table);
end $$;

-- The token of a link, for whoever made it.
create or replace function public.own_outside_link(p_kind text, p_id uuid) returns text
language plpgsql stable security definer set search_path = '' as $$
declare v_token text;
begin
  execute format('select token from %s where id = $1 and created_by = auth.uid()', (select link_table from app.outside_links where kind = p_kind))
  into v_token using p_id;
  if v_token is null then raise exception 'Only whoever made this link can copy it.' using errcode = '42501'; end if;
  return v_token;
end $$;
select app.offer('public.own_outside_link(text,uuid)', 'authenticated');

-- The link with a token, or null when there is none or it was revoked.
create or replace function public.find_outside_link(p_kind text, p_token text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_table text;
  v_link jsonb;
begin
  select link_table into strict v_table from app.outside_links where kind = p_kind;
  execute format('select to_jsonb(l) - ''token'' from %s l
    where app.token_digest(l.token) = app.token_digest($1) and l.is_active', v_table)
    into v_link using p_token;
  return v_link;
end $$;
select app.offer('public.find_outside_link(text,text)', 'service_role');

-- The same, for what a message with a link says of it before anybody has opened it: nothing, once the link has ended.
create or replace function app.working_link(p_kind text, p_token text) returns jsonb language sql stable security definer set search_path = '' as $$
  select link from public.find_outside_link(p_kind, p_token) link where coalesce((link ->> 'expires_at')::timestamptz > now(), link is not null)
$$;

-- Counts an attempt before it is made, so that guesses sent side by side can't slip through. False
-- once there were too many: after the last one that counted, a quarter of an hour must pass.
create or replace function public.count_outside_try(p_link_id uuid, p_purpose text, p_most integer default 5) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  insert into public.outside_tries as t (link_id, purpose) values (p_link_id, p_purpose)
  on conflict (link_id, purpose) do update set
    count = case when t.last_at < now() - interval '15 minutes' then 1 else t.count + 1 end,
    last_at = now()
  where t.count < p_most or t.last_at < now() - interval '15 minutes';
  return found;
end $$;
select app.offer('public.count_outside_try(uuid,text,integer)', 'service_role');

-- What turned out right frees the way for the next time.
create or replace function public.forget_outside_tries(p_link_id uuid) returns void
language sql security definer set search_path = '' as $$
  delete from public.outside_tries where link_id = p_link_id
$$;
select app.offer('public.forget_outside_tries(uuid)', 'service_role');

-- Trades a code for a session: 'open', 'wrong', or 'locked' from the fifth wrong one on.
create or replace function public.try_outside_code(
  p_link_id uuid, p_email text, p_digest text, p_session text, p_expires_at timestamptz
) returns text language plpgsql security definer set search_path = '' as $$
begin
  if not public.count_outside_try(p_link_id, 'code') then return 'locked'; end if;
  delete from public.outside_codes
  where link_id = p_link_id and email = p_email and digest = p_digest and expires_at > now();
  if found then
    perform public.forget_outside_tries(p_link_id);
    insert into public.outside_sessions (digest, link_id, email, expires_at)
    values (p_session, p_link_id, p_email, p_expires_at);
    return 'open';
  end if;
  if exists (select from public.outside_tries where link_id = p_link_id and purpose = 'code' and count >= 5) then
    delete from public.outside_codes where link_id = p_link_id;
    return 'locked';
  end if;
  return 'wrong';
end $$;
select app.offer('public.try_outside_code(uuid,text,text,text,timestamp with time zone)', 'service_role');

-- The link that a session belongs to, with the address that was proved, while both last.
create or replace function public.find_outside_session(p_kind text, p_digest text) returns jsonb
language plpgsql stable security definer set search_path = '' as $$
declare
  v_table text;
  v_link jsonb;
begin
  select link_table into strict v_table from app.outside_links where kind = p_kind;
  execute format('select (to_jsonb(l) - ''token'') || jsonb_build_object(''proved_email'', s.email)
    from public.outside_sessions s join %s l on l.id = s.link_id
    where s.digest = $1 and s.expires_at > now()
      and l.is_active and coalesce(l.expires_at > now(), true)', v_table)
    into v_link using p_digest;
  return v_link;
end $$;
select app.offer('public.find_outside_session(text,text)', 'service_role');

create or replace function public.note_outside_code(p_link_id uuid, p_email text, p_digest text, p_minutes int default 10) returns boolean
language plpgsql security definer set search_path = '' as $$
begin
  if exists (
    select from public.outside_tries where link_id = p_link_id and purpose = 'code'
      and count >= 5 and last_at >= now() - interval '15 minutes'
  ) or not public.count_outside_try(p_link_id, 'mail') then return false; end if;
  delete from public.outside_codes where expires_at <= now();
  delete from public.outside_sessions where expires_at <= now();
  insert into public.outside_codes (link_id, email, digest, expires_at)
  values (p_link_id, p_email, p_digest, now() + make_interval(mins => p_minutes))
  on conflict (link_id, email) do update set digest = excluded.digest, expires_at = excluded.expires_at;
  return true;
end $$;
select app.offer('public.note_outside_code(uuid,text,text,integer)', 'service_role');
