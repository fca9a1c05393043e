-- How a workspace writes figures and days, and by which clock its days are counted, is one for all of its apps.

-- Admins choose it. Row rules decide who that is.
create or replace function public.change_notation(p_workspace_id uuid, p_changes jsonb) returns void
language plpgsql set search_path = '' as $$
begin
  perform app.require_keys(p_changes, '{number_format,currency_position,negative_style,date_format,time_format,first_day_of_week,timezone}');
  update public.workspaces set
    notation = coalesce(notation, '{}') - 'guessed' || (p_changes - 'timezone'),
    timezone = coalesce(p_changes ->> 'timezone', timezone)
  where id = p_workspace_id;
  if not found then
    raise exception 'Only an admin can change how this workspace writes numbers and days.' using errcode = '42501';
  end if;
end $$;
select app.offer('public.change_notation(uuid,jsonb)', 'authenticated');

-- Until there is a company, it is guessed from the browser of whoever founded the workspace.
create or replace function public.guess_notation(p_workspace_id uuid, p_notation jsonb) returns void
language sql set search_path = '' as $$
  update public.workspaces set notation = p_notation || '{"guessed": true}' || coalesce(notation, '{}')
  where id = p_workspace_id and (notation is null or notation ? 'guessed')
$$;
select app.offer('public.guess_notation(uuid,jsonb)', 'authenticated');

-- The first company settles what was only guessed.
create or replace function app.settle_notation(p_workspace_id uuid, p_notation jsonb) returns void
language sql security definer set search_path = '' as $$
  update public.workspaces
  set notation = (select jsonb_object_agg(key, value) from jsonb_each(p_notation)
    where key in ('number_format', 'currency_position', 'negative_style', 'date_format', 'time_format', 'first_day_of_week'))
  where id = p_workspace_id and (notation is null or notation ? 'guessed') and p_notation ? 'number_format'
$$;

-- Papers, letters and reports are written from the company's own row, so it says what its workspace says.
create or replace function app.write_as_workspace() returns trigger language plpgsql security definer set search_path = '' as $$
declare v_notation jsonb;
begin
  if tg_op = 'INSERT' and not coalesce(new.settings ? 'demo', false) then
    perform app.settle_notation(new.workspace_id, new.settings -> 'locale');
  end if;
  select notation - 'guessed' || jsonb_build_object('timezone', timezone) into v_notation
  from public.workspaces where id = new.workspace_id;
  if v_notation is not null then
    new.settings := coalesce(new.settings, '{}') || jsonb_build_object('locale',
      case jsonb_typeof(new.settings -> 'locale') when 'object' then new.settings -> 'locale' else '{}' end || v_notation);
  end if;
  return new;
end $$;

-- Today, by the clock of the workspace.
create or replace function app.workspace_day(p_workspace_id uuid) returns date language sql stable security definer set search_path = '' as $$
  select (now() at time zone app.workspace_zone(p_workspace_id))::date
$$;
