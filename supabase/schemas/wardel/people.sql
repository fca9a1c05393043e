create or replace function app.log_role() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if auth.uid() is not null then
    perform app.log_admin('role_changed', 'user', coalesce(new.user_id, old.user_id)::text,
      jsonb_build_object('role', coalesce(new.role, old.role), 'granted', tg_op = 'INSERT'));
  end if;
  return null;
end $$;

-- Without a super administrator nobody could appoint another one.
create or replace function app.keep_super_admin() returns trigger language plpgsql security definer set search_path = '' as $$
begin
  if tg_op = 'UPDATE' and (new.user_id, new.role) is distinct from (old.user_id, old.role) then
    raise exception 'A role is given or taken away, never moved.' using errcode = '42501';
  end if;
  -- Two who remove each other at the same moment go one after the other.
  perform pg_advisory_xact_lock(hashtext('super administrators'));
  if tg_op = 'DELETE' and exists (select from auth.users where id = old.user_id)
    and not exists (select from public.user_roles where role = old.role and id <> old.id)
  then
    raise exception 'The last super administrator stays. Appoint another one first.' using errcode = '23514';
  end if;
  return coalesce(new, old);
end $$;

-- Everyone with an account, the newest first, a page at a time.
create or replace function public.wardel_people(
  p_search text default '', p_role text default null, p_from int default 0, p_size int default 100
) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare v_sought constant text := app.search_form(trim(p_search));
begin
  perform app.require_super_admin();
  return (
    with found as (
      select p.user_id, p.display_name, p.username, p.email, p.avatar_url, p.created_at, r.role
      from public.profiles p left join public.user_roles r on r.user_id = p.user_id and r.role = 'super_admin'
      where position(v_sought in app.search_form(concat_ws(E'\n', p.display_name, p.username, p.email))) > 0
        and (p_role is null or coalesce(r.role, 'user') = p_role)
    )
    select jsonb_build_object('total', (select count(*) from found), 'people', coalesce(jsonb_agg(to_jsonb(f)), '[]'))
    from (select * from found order by created_at desc, user_id offset p_from limit least(p_size, 5000)) f
  );
end $$;
select app.offer('public.wardel_people(text,text,int,int)', 'authenticated');

-- What the page of an administrator shows first: sums over all workspaces, and nothing that stands in them.
create or replace function public.wardel_figures(p_zone text) returns jsonb language plpgsql stable security definer set search_path = '' as $$
declare
  v_today constant date := (now() at time zone p_zone)::date;
begin
  perform app.require_super_admin();
  return jsonb_build_object(
    'totalUsers', (select count(*) from public.profiles),
    'totalPages', (select count(*) from public.pages where deleted_at is null),
    'totalWorkspaces', (select count(*) from public.workspaces),
    'totalDocuments', (select count(*) from public.scrivana_documents),
    'totalSheets', (select count(*) from public.databases d join public.pages p on p.id = d.page_id where p.deleted_at is null),
    'totalBookings', (select count(*) from public.bookings),
    'signUps', (
      select jsonb_agg(jsonb_build_object('day', d::date, 'count', coalesce(p.count, 0)) order by d)
      from generate_series(v_today - 6, v_today, interval '1 day') d
      left join (
        select (created_at at time zone p_zone)::date as day, count(*) from public.profiles
        where created_at > now() - interval '8 days' group by 1
      ) p on p.day = d::date),
    'recentUsers', (
      select coalesce(jsonb_agg(to_jsonb(p)), '[]') from (
        select user_id, display_name, avatar_url, created_at from public.profiles order by created_at desc, user_id limit 10
      ) p)
  );
end $$;
select app.offer('public.wardel_figures(text)', 'authenticated');

-- Names of those who stand in a list of the console.
create or replace function public.wardel_names(p_user_ids uuid[]) returns table (user_id uuid, name text, avatar_url text)
language plpgsql stable security definer set search_path = '' as $$
begin
  perform app.require_super_admin();
  return query select p.user_id, coalesce(nullif(trim(p.display_name), ''), p.email), p.avatar_url
    from public.profiles p where p.user_id = any (p_user_ids);
end $$;
select app.offer('public.wardel_names(uuid[])', 'authenticated');

-- Asked before somebody gets a password that another one knows: what is only theirs closes first.
create or replace function public.prepare_set_password(p_user_id uuid) returns void language sql security definer set search_path = '' as $$
  select app.ask('password_set', jsonb_build_object('user_id', p_user_id))
$$;
select app.offer('public.prepare_set_password(uuid)', 'service_role');

-- A new password makes whoever chose it that person, so it is written down.
create or replace function public.note_set_password(p_admin_id uuid, p_user_id uuid, p_address text default null) returns void
language sql security definer set search_path = '' as $$
  insert into public.admin_audit_log (user_id, event_type, entity_type, entity_id, ip_address)
  values (p_admin_id, 'password_set', 'user', p_user_id::text, p_address)
$$;
select app.offer('public.note_set_password(uuid,uuid,text)', 'service_role');
