-- What directors have before them to sign stays as it is.
-- Functions, written by `npm run migration`. Their current text stands in supabase/schemas/.
set check_function_bodies = off;
create or replace function app.settle_consent() returns trigger language plpgsql set search_path = '' as $$
declare
  v_signed constant int := (select count(*) from jsonb_array_elements(new.signers) where value ->> 'signed_at' is not null);
  v_missing constant int := new.required_signers - v_signed;
begin
  -- A backup brings back what was on record.
  if current_setting('app.restoring', true) = 'on' then return new; end if;
  if tg_op = 'UPDATE' and (new.title, new.body_markdown) is distinct from (old.title, old.body_markdown) then
    if exists (select from jsonb_array_elements(old.signers) where value ->> 'signed_at' is not null) then
      raise exception 'Somebody has signed this text. Write a new consent instead.' using errcode = '23514';
    elsif exists (select from jsonb_array_elements(old.signers) where value ? 'signer_id') then
      raise exception 'The directors have this text to sign. Write a new consent instead.' using errcode = '23514';
    end if;
  end if;
  if new.status = 'circulated' and new.required_signers > 0 and v_missing <= 0 then
    new.status := 'approved';
    new.approved_at := now();
  elsif new.status = 'approved' and v_missing > 0
    and (tg_op = 'INSERT' or old.status <> 'approved' or new.signers <> old.signers)
  then
    raise exception '% more % needed before this is approved.', v_missing,
      case v_missing when 1 then 'signature is' else 'signatures are' end using errcode = '23514';
  end if;
  return new;
end $$;
set check_function_bodies = on;
-- End of the functions.
