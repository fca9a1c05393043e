-- An invitation opens a workspace to whoever holds its token. Where no mail is sent, anyone can sign up
-- with any address and is confirmed at once; only a link followed later proves the address.
create or replace function app.has_proven_address() returns boolean
language sql stable security definer set search_path = '' as $$
  select coalesce((
    select email_confirmed_at > created_at + interval '1 second' from auth.users where id = auth.uid()
  ), false)
$$;

-- The most people whom a workspace may reach in a day, as whoever runs the system has set it (MAIL_PEOPLE_PER_DAY). Both
-- hosts tell it before they do what is due.
create or replace function public.set_people_per_day(p_most int default null) returns void
language plpgsql security definer set search_path = '' as $$
begin
  if p_most is null then delete from app.people_per_day;
  else
    insert into app.people_per_day as p (most) values (p_most)
    on conflict (id) do update set most = excluded.most where p.most <> excluded.most;
  end if;
end $$;
select app.offer('public.set_people_per_day(int)', 'service_role');

-- How many people outside a workspace may reach in a day: where nobody set a number, more as it grows older. The young
-- workspaces of one account count as one writer, since anybody can set up as many as they like.
create or replace function app.reach_of(p_workspace_id uuid, out writer text, out per_day int, out is_set boolean) language sql stable set search_path = '' as $$
  select coalesce(created_by || ' within days ' || young_for, id::text),
    coalesce((select most from app.people_per_day), case young_for when 2 then 50 when 7 then 200 when 30 then 1000 else 10000 end),
    exists (select from app.people_per_day)
  from (
    select id, created_by, case when age < interval '2 days' then 2 when age < interval '7 days' then 7 when age < interval '30 days' then 30 end as young_for
    from (select id, created_by, now() - created_at as age from public.workspaces where id = p_workspace_id) w
  ) w
$$;

-- Counts a letter that someone is about to have sent, so that nobody's mailbox can be flooded through us.
-- What one transaction writes is one letter.
--
-- What a workspace writes about one of its records (p_about, as in "invoice 1f…") is measured by how often that record
-- writes to one address, and by how many people outside the workspace reaches in a day: more (p_per_day) where these ask for it themselves, as for a receipt.
-- Any other letter goes to a stranger.
create or replace function public.count_letter(
  p_to text, p_sender uuid, p_workspace_id uuid default null, p_about text default null, p_per_day int default null
) returns void language plpgsql security definer set search_path = '' as $$
declare
  v_address constant text := lower(trim(p_to));
  v_age constant interval := now() - (select created_at from public.workspaces where id = p_workspace_id);
  v_writer text;
  v_per_day int;
  v_is_member constant boolean := exists (
    select from public.workspace_members m join auth.users u on u.id = m.user_id
    where m.workspace_id = p_workspace_id and lower(u.email) = v_address);
  v record;
  v_count int;
begin
  select writer, case when is_set then per_day else coalesce(p_per_day, per_day) end into v_writer, v_per_day
  from app.reach_of(p_workspace_id);
  delete from app.letters where since < now() - interval '1 hour';
  for v in
    select * from (values
      ('by ' || p_sender, case when p_about is null then 100 end, 'You have sent very many letters.'),
      ('to ' || v_address, case when p_about is null then 5 end, 'This address got several letters already.'),
      (p_about || ' to ' || v_address, 5, 'This was sent to this address several times already.'),
      (case when v_is_member then p_workspace_id::text else v_writer end || ' to ' || v_address, case when v_is_member then 200 when v_age < interval '3 days' then 10 else 60 end,
        'This address got very many letters already.')
    ) as t (key, most, reason) where key is not null and most is not null
  loop
    insert into app.letters as l (key) values (v.key)
    on conflict (key) do update set count = l.count + (l.last_at < now())::int, last_at = now()
    returning count into v_count;
    if v_count > v.most then
      raise exception '% Try again in an hour.', v.reason
        using errcode = 'PT429', detail = case when v.key like 'by %' then 'sender_busy' else 'throttled' end;
    end if;
  end loop;

  if v_age is null or v_is_member then return; end if;
  -- Those who may be many take no room from the others: they wrote first, or anybody can have them written to.
  v_writer := v_writer || coalesce(' up to ' || p_per_day, '');
  delete from app.people_reached where day < current_date;
  insert into app.people_reached (writer, day, address) values (v_writer, current_date, v_address) on conflict do nothing;
  if not found then return; end if;
  select count(*) into v_count from app.people_reached where writer = v_writer and day = current_date;
  if v_count > v_per_day then
    raise exception 'Your workspace has written to very many people today. The others can be written to tomorrow.'
      using errcode = 'PT429', detail = 'throttled', hint = 'tomorrow';
  end if;
end $$;
select app.offer('public.count_letter(text,uuid,uuid,text,int)', 'service_role');

create or replace function app.mail_settings() returns jsonb language sql stable security definer set search_path = '' as $$
  select value from public.app_settings where key = 'mail_settings'
$$;

-- Whether nobody may write to an address: it stands on the block list of the system, or its domain does.
create or replace function app.is_blocked(p_email text) returns boolean language sql stable security definer set search_path = '' as $$
  select exists (
    select from jsonb_array_elements_text(app.list(app.mail_settings() -> 'blocklist')) b
    where ltrim(lower(trim(b)), '@') in (lower(trim(p_email)), split_part(lower(trim(p_email)), '@', 2)))
$$;
